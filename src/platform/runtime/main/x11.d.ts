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

  interface WindowValues {
    /** Without frame, taskbar and window manager. */
    overrideRedirect?: 1;
    /** Which events come. */
    eventMask?: number;
    backgroundPixmap?: number;
  }

  interface PenValues {
    foreground?: number;
    lineWidth?: number;
    capStyle?: 2;
    joinStyle?: 1;
    graphicsExposures?: 0;
  }

  export interface WindowEvent {
    name: string;
    wid: number;
    /** Of the pointer's buttons, where one is pressed or released. */
    keycode: number;
    /** The property that has changed. */
    atom: number;
    x: number;
    y: number;
  }

  export interface Client {
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    GetProperty(remove: 0, window: number, name: number, type: 0, offset: 0, length: number, answer: Answer<{ data: Buffer }>): void;
    ChangeProperty(mode: 0, window: number, name: number, type: number, unit: 8 | 16 | 32, data: Buffer): void;
    ConfigureWindow(window: number, change: Partial<Area>): void;
    /** A number for something new. */
    AllocID(): number;
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: 0,
      depth: 0,
      kind: 0 | 1 | 2,
      visual: 0,
      values: WindowValues,
    ): void;
    ChangeWindowAttributes(window: number, values: WindowValues): void;
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    DestroyWindow(window: number): void;
    CreatePixmap(id: number, drawable: number, depth: number, width: number, height: number): void;
    FreePixmap(pixmap: number): void;
    CreateGC(id: number, drawable: number, values: PenValues): void;
    ChangeGC(pen: number, values: PenValues): void;
    FreeGC(pen: number): void;
    CopyArea(
      from: number,
      to: number,
      pen: number,
      fromX: number,
      fromY: number,
      toX: number,
      toY: number,
      width: number,
      height: number,
    ): void;
    PolyLine(isRelative: 0, drawable: number, pen: number, points: readonly number[]): void;
    PolyFillRectangle(drawable: number, pen: number, rectangles: readonly number[]): void;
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
    on(event: 'event', listener: (event: WindowEvent) => void): void;
    off(event: 'event', listener: (event: WindowEvent) => void): void;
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
    shape: {
      /** Kind 0: what can be seen; 2: where the pointer finds the window. */
      Mask(operation: 0, kind: 0 | 2, window: number, x: 0, y: 0, bitmap: number): void;
      Rectangles(operation: 0, kind: 0 | 2, window: number, x: 0, y: 0, rectangles: readonly number[][]): void;
    };
  }

  export interface Display {
    client: Client;
    screen: { root: number; root_depth: number }[];
  }

  export function createClient(ready: Answer<Display>): void;
}
