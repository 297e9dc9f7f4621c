import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from '@/platform/runtime/main';

export interface TestDevices {
  /** What the camera shows: a person in a room, or red, green and blue, from 0 to 255. Without either there is no camera. */
  person?: true;
  colour?: [red: number, green: number, blue: number];
  /** What the microphone hums, in whole hertz. */
  tone: number;
}

/** By NASA, in the public domain. */
const PHOTO = join(import.meta.dirname, 'person.jpg');

const WIDTH = 1280;
const HEIGHT = 720;
const SAMPLES = 48_000;

/** One picture, which the browser repeats. */
function camera([red, green, blue]: NonNullable<TestDevices['colour']>): Buffer {
  const brightness = 0.299 * red + 0.587 * green + 0.114 * blue;
  const part = (size: number, value: number) => Buffer.alloc(size, Math.min(255, Math.round(value)));
  return Buffer.concat([
    Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F20:1 Ip A1:1 C420jpeg\nFRAME\n`),
    part(WIDTH * HEIGHT, brightness),
    part((WIDTH * HEIGHT) / 4, 128 + (blue - brightness) / 1.772),
    part((WIDTH * HEIGHT) / 4, 128 + (red - brightness) / 1.402),
  ]);
}

/** One second, which the browser repeats: a WAV file of 16 bits and one channel. */
function microphone(tone: number): Buffer {
  const head = Buffer.alloc(44);
  head.write('RIFF    WAVEfmt ', 'latin1');
  head.writeUInt32LE(36 + 2 * SAMPLES, 4);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(SAMPLES, 24);
  head.writeUInt32LE(2 * SAMPLES, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(2 * SAMPLES, 40);
  const wave = Int16Array.from({ length: SAMPLES }, (_, sample) => 12_000 * Math.sin((2 * Math.PI * tone * sample) / SAMPLES));
  return Buffer.concat([head, Buffer.from(wave.buffer)]);
}

/** Switches for a browser with a camera and a microphone that others can tell apart. Their files go into the folder. */
export function testDevices(folder: string, { person, colour, tone }: TestDevices): string[] {
  const sound = join(folder, `${tone}.wav`);
  writeFileSync(sound, microphone(tone));
  const switches = [`--use-fake-device-for-media-stream=device-count=${colour || person ? 1 : 0}`, `--use-file-for-fake-audio-capture=${sound}`];
  if (colour || person) {
    const picture = join(folder, colour ? `${colour.join('-')}.y4m` : 'person.mjpeg');
    writeFileSync(picture, colour ? camera(colour) : readFileSync(PHOTO));
    switches.push(`--use-file-for-fake-video-capture=${picture}`);
  }
  return switches;
}

/** A program that opens the client's browser with these devices, for `ORVANE_BROWSER`. What it captures is a moving picture. */
export function testBrowser(folder: string, devices: TestDevices, switches: readonly string[] = []): string {
  const program = join(folder, `browser-${devices.tone}`);
  const quoted = [findBrowser()!, '--use-fake-ui-for-media-stream', ...testDevices(folder, devices), ...switches].map((part) => `'${part}'`);
  writeFileSync(program, `#!/bin/sh\nexec ${quoted.join(' ')} "$@"\n`, { mode: 0o755 });
  return program;
}
