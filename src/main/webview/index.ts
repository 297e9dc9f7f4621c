import { WEBVIEW, type WebviewNotice, type WebviewParams } from '@/common/webview';
import type { AppWindow, Frame, Page } from '@/platform/runtime/main';
import type { Application } from '../application';
import { uploadLogs } from '../logUpload';

const PROBLEM_SOURCE = 1076;

/** The functions of `NestaroObject` that give texts, with what they answer. */
function answersOf(params: WebviewParams): Record<string, unknown> {
  const { serviceToken, accessToken, deviceType, deviceId, sign, locale, clientVersionCode } = params;
  return {
    getAuthorization: JSON.stringify({ serviceToken, accessToken, deviceType, deviceId }),
    getDeviceInfo: JSON.stringify({ deviceId: `${deviceId}${deviceType}` }),
    getSystemInfo: JSON.stringify({
      problemSourceCode: PROBLEM_SOURCE,
      countryCode: params.countryCode,
      sn: deviceId,
      vexoVersion: 'windows',
      appVersion: params.userAgent,
      model: 'PC',
      vexoLanguageCode: locale,
    }),
    getClientParams: JSON.stringify({ sign, locale, clientVersionCode }),
    getUserId: params.userID,
    getWebServerAddress: params.rzpUserInfoUrl,
  };
}

/**
 * Pages of the service inside the application's windows. Each gets the parameters that its own opener has given, by the
 * object `NestaroObject`, and only on pages of the origin that was opened.
 */
export function installWebviews({ runtime }: Application): void {
  const { messages, userData } = runtime;
  /** By the elements that they fill; they go with their window. */
  const frames = new WeakMap<AppWindow, Map<string, Promise<Frame>>>();
  const change = ({ window }: Page, element: string, work: (frame: Frame) => void) =>
    void frames.get(window)?.get(element)?.then(work, () => undefined);

  messages.answer(WEBVIEW.OPEN, async (page, element, title, params) => {
    const { srcUrl = '', userAgent, _openner } = params;
    const opening = page.window.openFrame({
      address: srcUrl,
      title,
      inside: element,
      userAgent,
      bridge: {
        name: 'NestaroObject',
        answers: answersOf(params),
        calls: ['showToast', 'showLoading', 'hideLoading', 'launchPage', 'closeWebview', 'enableAction'],
        asks: { uploadMercatoLog: () => _openner === 'feedback' && uploadLogs(userData) },
        origins: [new URL(srcUrl).origin],
        isOpen: true,
      },
    });
    frames.set(page.window, (frames.get(page.window) ?? new Map()).set(element, opening));
    const frame = await opening;
    listen(frame, (...notice) => page.send(WEBVIEW.NOTICE, element, notice));
    frame.show();
  });
  messages.on(WEBVIEW.LOAD, (page, element, address) => change(page, element, (frame) => frame.load(address)));
  messages.on(WEBVIEW.BACK, (page, element) => change(page, element, (frame) => frame.goBack()));
  messages.on(WEBVIEW.CLOSE, (page, element) => {
    change(page, element, (frame) => frame.remove());
    frames.get(page.window)?.delete(element);
  });
}

function listen(frame: Frame, tell: (...notice: WebviewNotice) => void): void {
  frame.on('started', () => tell('started'));
  const stopped = async () => tell('stopped', await frame.readTitle().catch(() => ''), frame.address);
  frame.on('stopped', stopped);
  frame.on('moved', stopped);
  frame.on('loadFailed', ({ code, text }) => tell('failed', code, text));
  frame.on('call', (name, first, second) => {
    switch (name) {
      case 'launchPage':
        return frame.load(String(first));
      case 'enableAction':
        return first === 'gohome' ? tell('home', String(second)) : undefined;
      case 'showToast':
        return tell('showToast', String(first));
      case 'showLoading':
      case 'hideLoading':
      case 'closeWebview':
        return tell(name);
    }
  });
}
