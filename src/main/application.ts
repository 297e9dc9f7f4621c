import type { AppWindow, Runtime } from '@/platform/runtime/main';
import type { StartArguments } from './arguments';

/** The running application, as its modules in the controller see it. */
export interface Application {
  readonly runtime: Runtime;
  readonly arguments: StartArguments;
  readonly buildVersion: string;
  /** Empty once the main window has closed. */
  mainWindow?: AppWindow;
  /** The main window shows the crash page, which leads to the application's end or a new start. */
  hasCrashed?: boolean;
  /** True when a tray icon can bring a hidden main window back. */
  readonly hasTray: boolean;
  /** Ends the application: waiting writes are finished, every window closes, the browser ends. */
  quit(): void;
  /** Ends the application and starts it again with the same arguments. What runs `between` may fail. */
  relaunch(between?: () => Promise<void>): void;
}

/** A module of a feature in the controller: installs its own handlers. */
export type MainModule = (app: Application) => void | Promise<void>;
