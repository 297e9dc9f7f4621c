/** The part of the package that is used here; it brings no types. */
declare module 'x11' {
  interface Property {
    data: Buffer;
  }
  type Answer<T> = (error: Error | null, value: T) => void;

  export interface Client {
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    GetProperty(remove: 0, window: number, name: number, type: 0, offset: 0, length: number, answer: Answer<Property>): void;
    ChangeProperty(mode: 0, window: number, name: number, type: number, unit: 8 | 16 | 32, data: Buffer): void;
    ConfigureWindow(window: number, change: { x?: number; y?: number; width?: number; height?: number }): void;
    SendEvent(window: number, propagate: 0, mask: number, event: Buffer): void;
    terminate(): void;
    on(event: 'error' | 'end', listener: (error?: Error) => void): void;
  }

  export interface Display {
    client: Client;
    screen: { root: number }[];
  }

  export function createClient(ready: Answer<Display>): void;
}
