/** The part of the package that is used here; it brings no types. */
declare module 'x11' {
  export type Answer<T> = (error: Error | null, value: T) => void;

  export interface Size {
    width: number;
    height: number;
  }

  export interface Area extends Size {
    x: number;
    y: number;
  }

  export interface Output {
    name: string;
    /** 0 while it shows nothing. */
    crtc: number;
  }

  export interface Outputs {
    outputs: number[];
    config_timestamp: number;
  }

  export interface Client {
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    GetProperty(remove: 0, window: number, name: number, type: 0, offset: 0, length: number, answer: Answer<{ data: Buffer }>): void;
    ChangeProperty(mode: 0, window: number, name: number, type: number, unit: 8 | 16 | 32, data: Buffer): void;
    ConfigureWindow(window: number, change: Partial<Area>): void;
    UnmapWindow(window: number): void;
    GetGeometry(drawable: number, answer: Answer<Size>): void;
    TranslateCoordinates(from: number, to: number, x: number, y: number, answer: Answer<{ destX: number; destY: number }>): void;
    GetImage(
      format: 2,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: Answer<{ depth: number; data: Buffer }>,
    ): void;
    SendEvent(window: number, propagate: 0, mask: number, event: Buffer): void;
    require<Name extends keyof Extensions>(name: Name, answer: Answer<Extensions[Name]>): void;
    terminate(): void;
    on(event: 'error' | 'end', listener: (error?: Error) => void): void;
  }

  export interface Extensions {
    composite: {
      RedirectWindow(window: number, mode: 0): void;
      UnredirectWindow(window: number): void;
    };
    randr: {
      GetScreenResourcesCurrent(root: number, answer: Answer<Outputs>): void;
      GetOutputInfo(output: number, time: number, answer: Answer<Output>): void;
      GetCrtcInfo(crtc: number, time: number, answer: Answer<Area>): void;
    };
  }

  export interface Display {
    client: Client;
    screen: { root: number }[];
  }

  export function createClient(ready: Answer<Display>): void;
}
