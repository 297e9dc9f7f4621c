/*
 * What a page's user agent and platform tell about its browser and system, in the words of the analytics service, which
 * writes "unknow" in some places and "unknown" in others.
 */

const userAgentOf = () => navigator.userAgent.toLowerCase();

/** The digits and points behind a word. */
function version(userAgent: string, word: string): string {
  const found = userAgent.matchAll(new RegExp(`(?:${word})([\\d._]+)`, 'g'));
  return Array.from(found, ([, digits]) => digits).join('').replaceAll('_', '.');
}

export function getEngine(userAgent = userAgentOf()): { engine: string; supporter: string } {
  const has = (text: string) => userAgent.includes(text);
  if (has('applewebkit') && has('safari')) {
    const supporter = has('edge') ? 'edge' : has('opr') ? 'opera' : has('chrome') ? 'chrome' : 'safari';
    return { engine: 'webkit', supporter };
  }
  if (has('gecko') && has('firefox')) return { engine: 'gecko', supporter: 'firefox' };
  if (has('presto')) return { engine: 'presto', supporter: 'opera' };
  if (has('trident') || has('compatible') || has('msie')) return { engine: 'trident', supporter: 'iexplore' };
  return { engine: 'unknown', supporter: 'unknow' };
}

const ENGINE_VERSIONS: Record<string, string> = {
  webkit: 'applewebkit/',
  gecko: 'gecko/',
  presto: 'presto/',
  trident: 'trident/',
};

const SUPPORTER_VERSIONS: Record<string, string> = {
  chrome: 'chrome/',
  safari: 'version/',
  firefox: 'firefox/',
  opera: 'opr/',
  iexplore: 'msie |rv:',
  edge: 'edge/',
};

export function getEngineVer(userAgent = userAgentOf()): { engineVs: string; supporterVs: string } {
  const { engine, supporter } = getEngine(userAgent);
  const read = (word?: string) => (word ? version(userAgent, word) : 'unknow');
  return { engineVs: read(ENGINE_VERSIONS[engine]), supporterVs: read(SUPPORTER_VERSIONS[supporter]) };
}

/** The first one that the user agent names. */
const SHELLS: [text: string, shell: string, beforeVersion?: string][] = [
  ['micromessenger', 'wechat', 'micromessenger/'],
  ['qqbrowser', 'qq', 'qqbrowser/'],
  ['ubrowser', 'uc', 'ubrowser/'],
  ['2345explorer', '2345', '2345explorer/'],
  ['metasr', 'sougou'],
  ['lbbrowser', 'liebao'],
  ['maxthon', 'maxthon', 'maxthon/'],
  ['bidubrowser', 'baidu', 'bidubrowser '],
];

export function getShellAndVer(userAgent = userAgentOf()): string {
  const [, shell, word] = SHELLS.find(([text]) => userAgent.includes(text)) ?? ['', 'none'];
  return `${shell} ${word ? version(userAgent, word) : 'unknow'}`;
}

const WINDOWS: [RegExp, string][] = [
  [/windows nt 5.0|windows 2000/, '2000'],
  [/windows nt 5.1|windows xp/, 'xp'],
  [/windows nt 5.2|windows 2003/, '2003'],
  [/windows nt 6.0|windows vista/, 'vista'],
  [/windows nt 6.1|windows 7/, '7'],
  [/windows nt 6.2|windows 8/, '8'],
  [/windows nt 6.3|windows 8.1/, '8.1'],
  [/windows nt 10.0|windows 10/, '10'],
];

export function getOS(userAgent = userAgentOf(), platform = navigator.platform): string {
  if (['Win32', 'Win64', 'Windows', 'WinCE'].includes(platform)) {
    return `Windows ${WINDOWS.find(([pattern]) => pattern.test(userAgent))?.[1] ?? 'unknown'}`;
  }
  if (['Macintosh', 'MacIntel', 'MacPPC', 'Mac68K'].includes(platform)) return `Mac OS ${version(userAgent, 'os x ')}`;
  return `${platform.includes('Linux') ? 'Linux' : platform} unknown`;
}

/** The fields of every usage event that describe the page. */
export function describeBrowser() {
  const [{ engine, supporter }, { engineVs, supporterVs }] = [getEngine(), getEngineVer()];
  return {
    osType: getOS(),
    engine: `${engine} ${engineVs}`,
    supporter: `${supporter} ${supporterVs}`,
    shell: getShellAndVer(),
    /** A desktop client. */
    clientType: 3,
  };
}
