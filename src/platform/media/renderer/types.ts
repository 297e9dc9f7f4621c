import type { Dispose } from '@/platform/runtime/common/channel';
import type { Surface, SurfaceKind } from '../common/screens';

/**
 * The parts of the media layer, which know neither meetings nor lessons. Whoever opens one closes it:
 * `openDevices(log)`, `openCamera(log)`, `openMicrophone(log)`, `openScreen(line, log)`, `openComputerSound(line, log)`,
 * `openViews()` and `openMesh(options)`, each in the file of its name. `Conference` and `LiveCast` are put together from them.
 */

export interface MediaLogger {
  info(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

/** Where a client module writes its log. */
export interface LogConfig {
  filePath: string;
  fileName: string;
  /** Bytes. */
  fileSize: number;
  level: string;
  backUps: number;
}

/**
 * One track that comes, changes and goes: of a microphone, a camera, a shared screen, an effect over one of them, or of what
 * a peer sends.
 */
export interface Source {
  /** None while it is off, or while nothing arrives. */
  readonly track: MediaStreamTrack | undefined;
  /** What a picture needs at its best; none where the browser may decide. */
  readonly profile?: VideoProfile;
  /** Told whenever `track` or `profile` has become another. */
  onChange(listener: () => void): Dispose;
}

export interface VideoProfile {
  width: number;
  height: number;
  frameRate: number;
  /** Thousand bits a second. */
  bitrate: number;
}

export interface Device {
  id: string;
  name: string;
}

/** The computer's devices, the default one first. The lists follow what is plugged in and out; they are new ones each time. */
export interface Devices {
  /** The lists are there. They are empty before, and stay so where there is nothing. */
  readonly ready: Promise<void>;
  readonly cameras: readonly Device[];
  readonly microphones: readonly Device[];
  readonly speakers: readonly Device[];
  onChange(listener: () => void): Dispose;
  close(): void;
}

/** There is no such device; another program has it; this one may not use it; anything else. */
export type CaptureFailure = 'missing' | 'busy' | 'refused' | 'failed';

/** A microphone or a camera. It is off at first. A device that is pulled out gives way to another one, or it goes off. */
export interface Capture extends Source {
  /** What the person wants; `track` follows as soon as the device gives something. */
  readonly isOn: boolean;
  /** Answers when it is on, or off again meanwhile. After a failure it is off. */
  turnOn(): Promise<CaptureFailure | undefined>;
  turnOff(): void;
  /** Takes this device, at once if it is on. Without it, or when it isn't plugged in, the default one serves. */
  choose(deviceId: string | undefined): Promise<CaptureFailure | undefined>;
  close(): void;
}

/** Its device is free, and its light out, while it is off. */
export interface PlainCamera extends Capture {
  readonly profile: VideoProfile;
  /** Changes the running picture too. It begins with 640 × 360. */
  setProfile(profile: VideoProfile): void;
}

export interface Camera extends PlainCamera {
  readonly effects: CameraEffects;
  /**
   * Takes what is given in place of the same earlier effects; undefined ends one. Answers whether that is possible, and if not,
   * the earlier ones stay. Who turns the camera on with a background is never seen without it, not for one picture.
   */
  setEffects(change: CameraEffects): Promise<boolean>;
}

/** What becomes of a picture before anybody sees it. */
export interface CameraEffects {
  beauty?: Beauty;
  /** What is seen of the room behind the person: `blur` pixels around each spot of a picture of 360 lines, or another picture. */
  background?: { blur: number } | { picture: ImageBitmap };
}

/** Strengths from 0 to 1. */
export interface Beauty {
  lightening: number;
  smoothness: number;
  redness: number;
  /** 1 is the picture's own, 0 softer and 2 harder. */
  contrast: number;
}

/**
 * A screen or a window that this computer shows to others; no track while it shows nothing. It ends by itself when the
 * person says so to the browser, or closes the window. The controller serves it by `serveScreens`.
 */
export interface SharedScreen extends Source {
  /** What there is just now, and at once. No windows where the system doesn't tell of them. */
  listScreens(): Surface[];
  listWindows(): Surface[];
  /**
   * Shows this one in place of the one before, at most as large as the profile says. Comes right after a person's click:
   * where the system doesn't let programs choose, the browser asks them itself. After a failure all is as before.
   */
  share(kind: SurfaceKind, id: number, profile: VideoProfile): Promise<CaptureFailure | undefined>;
  stop(): void;
}

/**
 * What the other programs of this computer play, without what this one plays itself. For a `Mixer`. The controller serves it
 * by `serveComputerSound`.
 */
export interface ComputerSound extends Source {
  /** Whether it makes sense to offer it here. */
  isThere(): Promise<boolean>;
  /** Ends once the track is there, or gone. False: it can't be had. */
  turn(on: boolean): Promise<boolean>;
}

/** `cover` fills the place and cuts the edges; `contain` shows the whole picture. */
export type ContentMode = 'cover' | 'contain';

/** Pictures in elements of the page. A source may be shown in several places, and before it has a track. */
export interface Views {
  /** A new view becomes the place's last child; where one of this source stands already, it takes the options. */
  show(source: Source, place: HTMLElement, options?: { mode?: ContentMode; isMirrored?: boolean }): void;
  /** Of all its views. */
  setMode(source: Source, mode: ContentMode): void;
  /** Removes the source's view from the place, or from all of them. */
  remove(source: Source, place?: HTMLElement): void;
  close(): void;
}

/**
 * A page at the other end. Both uids are decimal texts; no two streams of a mesh share one. Whoever joins anew, after a
 * reload too, comes with new ones.
 */
export interface Peer {
  /** Names the peer itself, and its camera and microphone. */
  uid: string;
  /** Its shared screen. */
  shareUid: string;
}

/** What a viewer gets of a picture. */
export type Quality = 'none' | 'low' | 'high';

export interface MeshEvents {
  /** The first picture of a camera or screen is there, or it has another size. */
  size: [uid: string, width: number, height: number];
  /** The peer has switched this camera or screen off, or is gone. */
  went: [uid: string];
  /** Nothing has come from the peer for some seconds, perhaps never yet. The mesh goes on trying until the peer is removed. */
  lost: [uid: string];
  /** The first connection to the peer, or one after `lost`. */
  connected: [uid: string];
}

export interface MeshOptions {
  /** The own page's `Peer.uid`. */
  uid: string;
  /** What all peers get. The mesh follows their tracks; it never stops them. */
  sources: { microphone: Source; camera: Source; screen?: Source };
  /**
   * The line: hands a signal to a peer's `receive`. Signals of one page to another arrive in order or not at all. A text of
   * some kilobytes.
   */
  send(uid: string, signal: string): void;
  /** Asked for each try to connect: their passwords change. */
  iceServers?(): RTCIceServer[];
  log: MediaLogger;
}

/**
 * Connections from page to page, one for each peer. Both pages add each other, in any order; neither needs to know who was
 * there first. Sound is played by itself. Media goes on while the line is cut.
 */
export interface Mesh {
  add(peer: Peer): void;
  remove(uid: string): void;
  /** The peer's first signals may come before it is added. */
  receive(uid: string, signal: string): void;
  /** Signals may have been lost: peers that aren't connected are tried again at once. */
  resume(): void;
  /** A peer's camera or screen, for `Views`; there from `add` to `remove`. */
  picture(uid: string): Source | undefined;
  /** What is heard of a peer, for a `Mixer`. */
  sound(uid: string): Source | undefined;
  /** A peer is heard until this says otherwise, whatever it sends. */
  hear(uid: string, isHeard: boolean): void;
  /** Pictures come in low quality until another one is asked for; the high one is as the sender's `VideoProfile` says. */
  want(uid: string, quality: Quality): void;
  /** What each connection has carried until now, by peer: two of them give `figuresOf`. */
  measure(): Promise<Map<string, RTCStatsReport>>;
  on<E extends keyof MeshEvents>(event: E, listener: (...args: MeshEvents[E]) => void): Dispose;
  close(): void;
}

export interface LivePlayerEvents {
  /** The picture's size: of the first picture, and whenever it becomes another one. */
  size: [width: number, height: number];
  /** The stream is broken or has ended, and nothing more comes before the next `load`. */
  broken: [reason: string];
}

/**
 * Plays live streams in a video element, by whose own properties and events (`muted`, "waiting", "loadeddata",
 * `requestFullscreen`) everything else is done.
 */
export interface LivePlayer {
  /** Plays the stream at this address in place of the one before. */
  load(url: string): void;
  /** Nothing is shown or fetched any more; the same player takes another address. */
  reset(): void;
  /** Pictures decoded since `load`: a number that stands still is a frozen picture. */
  readonly decodedFrames: number;
  on<E extends keyof LivePlayerEvents>(event: E, listener: (...args: LivePlayerEvents[E]) => void): Dispose;
  close(): void;
}

/** Sounds as one. There is always a track, silent where nothing sounds. */
export interface Mixer {
  readonly track: MediaStreamTrack;
  add(source: Source): Dispose;
  /** How loud one of the sounds is just now, from 0 to 1. */
  levelOf(source: Source): number;
  close(): void;
}

/** Tells how loud a sound is for whom no connection carries it yet. */
export interface Meter {
  /** The average since the last reading, from 0 to 1. */
  read(): number;
  close(): void;
}

/** What viewers see of a broadcast. Sizes and places are in its own pixels. */
export interface BroadcastLayout {
  /** Both even. */
  width: number;
  height: number;
  /** A CSS colour, for what no picture covers. */
  background: string;
  frameRate: number;
  /** Thousand bits a second. */
  bitrate: number;
  soundBitrate: number;
  /** Later ones cover earlier ones. */
  pictures: {
    source?: Source;
    /** Nothing is cut off, and the rest of the place is black; else the picture fills it and loses its edges. */
    isWhole?: boolean;
    /** The address of a picture that stands in while the source has none. */
    placeholder?: string;
    x: number;
    y: number;
    width: number;
    height: number;
  }[];
}

/** One stream that this page puts together and sends to a server. A lost connection comes back by itself. */
export interface Broadcast {
  /** Begins, or changes what is shown. Answers whether the server has got it, on slow computers after many seconds. */
  show(layout: BroadcastLayout): Promise<boolean>;
  /** The stream is over, for its viewers too. */
  stop(): Promise<void>;
  /** Ends the stream here; the server waits for another sender. */
  close(): void;
}
