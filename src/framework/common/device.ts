import { serviceKey } from './service';
import { OWN_WINDOWS } from './windows';

/** The machine, as its system describes it. */
export interface DeviceRecord {
  /** Identifies the machine to the servers. */
  uuid: string;
  /** The hardware's model; empty where the system tells none. */
  model: string;
}

export const DEVICE = serviceKey<{ getDevice(): Promise<DeviceRecord> }>('device', OWN_WINDOWS);

let read: (() => Promise<DeviceRecord>) | undefined;
let known: Promise<DeviceRecord> | undefined;

/** Says how this process learns about the machine. */
export function readDeviceWith(reader: () => Promise<DeviceRecord>): void {
  read = reader;
  known = undefined;
}

export async function getDeviceId(): Promise<string> {
  return (await device()).uuid;
}

export async function getDeviceModel(): Promise<string> {
  return (await device()).model;
}

/** Asked once; after a failure again. */
async function device(): Promise<DeviceRecord> {
  if (!read) throw new Error('The device was asked for before the process could tell it');
  known ??= read();
  try {
    return await known;
  } catch (error) {
    known = undefined;
    throw error;
  }
}
