/*
 * Stands in for a microphone or a camera with nothing but an on/off state, and calls its listeners
 * whenever that is set, even to the same value.
 */
import type { Camera, Capture } from '@/platform/media/renderer/types';

/** A device without sound and picture; it gives nothing while `isBroken`. */
export class TestCapture implements Capture {
  isOn = false;
  isBroken = false;
  readonly track = undefined;
  readonly #listeners = new Set<() => void>();

  onChange(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  async turnOn() {
    // Already on before the listeners hear of it; a broken device goes back to off one microtask
    // later, and the caller gets 'busy'.
    this.isOn = true;
    await Promise.resolve();
    this.#set(!this.isBroken);
    return this.isBroken ? ('busy' as const) : undefined;
  }

  turnOff(): void {
    this.#set(false);
  }

  choose = async () => undefined;
  close = () => this.turnOff();

  #set(on: boolean): void {
    this.isOn = on;
    for (const listener of this.#listeners) listener();
  }
}

export class TestCamera extends TestCapture implements Camera {
  readonly profile = { width: 640, height: 360, frameRate: 15, bitrate: 500 };
  readonly effects = {};
  setProfile = () => undefined;
  setEffects = async () => true;
}
