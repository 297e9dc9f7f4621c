import { expect, it } from 'vitest';
import { EventEmitter } from '@/framework/common/events';
import type { Runtime } from '@/platform/runtime/main';
import { LoginWindow } from './loginWindow';

it('shows in one window what was clicked last, and opens another one only after that', async () => {
  const shown: string[][] = [];
  class TestWindow extends EventEmitter {
    show = () => undefined;
    destroy = () => this.emit('closed');
    openFrame = async ({ address }: { address: string }) => {
      const addresses = [address];
      shown.push(addresses);
      return { show: () => undefined, load: (next: string) => void addresses.push(next) };
    };
  }
  let window!: TestWindow;
  const openWindow = async () => {
    window = new TestWindow();
    setTimeout(() => window.emit('loaded'));
    return window;
  };
  const login = new LoginWindow({ openWindow } as unknown as Runtime);
  await Promise.all([login.show('https://a'), login.show('https://b'), login.show('https://b')]);
  await login.show('https://c');
  expect(shown).toEqual([['https://a', 'https://b', 'https://c']]);
  window.destroy();
  await login.show('https://c');
  expect(shown).toHaveLength(2);
});
