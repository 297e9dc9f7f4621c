import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Programs before the scripts that start them on some systems: those cost up to 0.2 s. */
const USUAL_PLACES: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: [
    '/usr/lib/chromium/chromium',
    '/usr/lib/chromium-browser/chromium-browser',
    '/opt/google/chrome/chrome',
    '/opt/microsoft/msedge/msedge',
  ],
  // The system leads every link to the browser that runs, so the one that most people have comes last.
  darwin: [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ],
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((variable) => {
    const folder = process.env[variable];
    if (!folder) return [];
    return ['Google\\Chrome\\Application\\chrome.exe', 'Chromium\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']
      .map((program) => join(folder, program));
  }),
};

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chrome',
  'msedge',
];

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Why there is none, and what to do. */
export function browserAdvice(): string {
  const named = process.env.ORVANE_BROWSER;
  return named
    ? `ORVANE_BROWSER names "${named}", which is not a program.`
    : 'No browser found. Install Chromium, Google Chrome or Microsoft Edge, or name one in the environment variable ORVANE_BROWSER.';
}

/** The browser that shows the windows, if there is one: named by ORVANE_BROWSER, in a usual place, or on the PATH. */
export function findBrowser(): string | undefined {
  const named = process.env.ORVANE_BROWSER;
  if (named) return isProgram(named) ? named : undefined;
  const suffix = process.platform === 'win32' ? '.exe' : '';
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  return (
    USUAL_PLACES[process.platform]?.find(isProgram) ??
    NAMES.flatMap((name) => folders.map((folder) => join(folder, name + suffix))).find(isProgram)
  );
}
