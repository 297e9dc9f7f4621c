import { Events } from '@/platform/runtime/common/events';
import { COMPUTER_SOUND } from '../common/computerSound';
import type { Device, Devices, MediaLogger } from './types';

/** Names by which the browser lists some devices a second time. */
const DEFAULT = 'default';
const DOUBLES = [DEFAULT, 'communications'];

export function listOf(kind: MediaDeviceKind, all: readonly MediaDeviceInfo[]): Device[] {
  const devices = all.filter((each) => each.kind === kind && each.label !== COMPUTER_SOUND);
  const first = devices.find(({ deviceId }) => deviceId === DEFAULT)?.groupId;
  return devices
    .filter(({ deviceId }) => !DOUBLES.includes(deviceId))
    .toSorted((a, b) => Number(b.groupId === first) - Number(a.groupId === first))
    .map(({ deviceId, label }) => ({ id: deviceId, name: label }));
}

export function openDevices(log: MediaLogger): Devices {
  const changes = new Events<{ change: [] }>(reportError);
  let all: MediaDeviceInfo[] = [];
  let last = 0;

  const look = async () => {
    const turn = ++last;
    try {
      const found = await navigator.mediaDevices.enumerateDevices();
      if (turn !== last) return;
      all = found;
      changes.emit('change');
    } catch (error) {
      log.error('The devices can not be listed:', error);
    }
  };
  navigator.mediaDevices.addEventListener('devicechange', look);

  return {
    ready: look(),
    get cameras() {
      return listOf('videoinput', all);
    },
    get microphones() {
      return listOf('audioinput', all);
    },
    get speakers() {
      return listOf('audiooutput', all);
    },
    onChange: (listener) => changes.on('change', listener),
    close() {
      last++;
      navigator.mediaDevices.removeEventListener('devicechange', look);
    },
  };
}
