import type { Protocol } from 'devtools-protocol';
import { Allowance } from '../common/allowance';
import { keepFromBrowser } from '../common/browserInput';
import { Events } from '../common/events';
import { consoleMessage } from './console';
import type { Session } from './devtools';
import { FrameAccess } from './frameAccess';
import type { Dispose, Frame, FrameBridge, FrameEvents, FrameOptions, RuntimeLog } from './types';

/** No way out: a frame can't replace the window's page, and what it opens is refused like any other window. */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-popups';
const BINDING = 'orvaneFrameCall';
/** What the bridge takes in one second. */
const MOST_CALLS = { messages: 20, characters: 100_000 };
/** Function of the frame's page that takes the application's answers. */
const ANSWER = 'orvaneFrameAnswer';

/** Gives the frame's element its place in the window's page. */
const PLACE_ELEMENT = `function (title, sandbox, top, inside) {
  this.title = title;
  this.setAttribute('sandbox', sandbox);
  this.style.cssText = 'width: 100%; border: 0; background: #fff; visibility: hidden';
  const place = inside
    ? { display: 'block', height: '100%' }
    : { position: 'fixed', inset: top + 'px 0 0', height: 'calc(100% - ' + top + 'px)' };
  Object.assign(this.style, place);
  (inside ? document.getElementById(inside) : document.body).appendChild(this);
}`;

/** The browser's menu could load the whole window anew. Over text it has no such entry, but copies and pastes. */
const GUARD = `(${keepFromBrowser.toString()})(self);
  addEventListener('contextmenu', (event) => {
    if (!event.target.matches(':read-write') && getSelection().isCollapsed) event.preventDefault();
  }, { capture: true });`;

/** Runs in each page of the frame before the page's own scripts, and gives it the bridge. */
const bridgeSource = ({ name, answers, calls, asks = {}, origins, isOpen = false }: FrameBridge) => `{
  const call = self.${BINDING};
  delete self.${BINDING};
  const isTrusted = ${JSON.stringify(origins)}.includes(location.origin);
  if (parent === top && self !== top && (isTrusted || ${isOpen})) {
    const bridge = {};
    for (const [name, value] of Object.entries(${JSON.stringify(answers)})) {
      bridge[name] = () => isTrusted ? structuredClone(value) : undefined;
    }
    for (const name of ${JSON.stringify(calls)}) bridge[name] = (...args) => call(JSON.stringify([0, name, ...args]));
    const waiting = [];
    for (const name of ${JSON.stringify(Object.keys(asks))}) {
      bridge[name] = () => isTrusted
        ? new Promise((resolve) => call(JSON.stringify([waiting.push(resolve), name])))
        : Promise.resolve(false);
    }
    Object.defineProperty(self, '${ANSWER}', { value: (id, value) => waiting[id - 1]?.(value) });
    Object.defineProperty(self, ${JSON.stringify(name)}, { value: Object.freeze(bridge) });
  }
}`;

/** Empty for what isn't the bridge's: a page can change how it writes. */
function readCall(payload: string): [id?: number, name?: string, ...args: unknown[]] {
  try {
    const call: unknown = JSON.parse(payload);
    return Array.isArray(call) ? (call as [number, string]) : [];
  } catch {
    return [];
  }
}

/** The frames of one window's page. */
export class Frames {
  readonly #frames = new Map<string, BrowserFrame>();
  /** For the first document of each frame; later ones are the frame's own. */
  readonly #access: FrameAccess;
  #opening = 0;
  #isListening = false;

  constructor(
    private readonly page: Session,
    private readonly log: RuntimeLog,
  ) {
    this.#access = new FrameAccess(page, (frameId) => this.#frames.has(frameId));
  }

  async open(options: FrameOptions): Promise<Frame> {
    if (!/^https?:\/\//i.test(options.address)) throw new Error('A frame shows http and https only.');
    if (!this.#isListening) await this.#listen();
    const { result } = await this.page.send('Runtime.evaluate', { expression: "document.createElement('iframe')" });
    const objectId = result.objectId!;
    const { title, top = 0, inside } = options;
    const { exceptionDetails } = await this.page.send('Runtime.callFunctionOn', {
      functionDeclaration: PLACE_ELEMENT,
      objectId,
      arguments: [title, SANDBOX, top, inside].map((value) => ({ value })),
    });
    if (exceptionDetails) {
      this.page.post('Runtime.releaseObject', { objectId });
      throw new Error('The page has no place for the frame.');
    }
    const { node } = await this.page.send('DOM.describeNode', { objectId });
    const frame = new BrowserFrame(node.frameId!, objectId, this.page, options, this.log);
    this.#frames.set(frame.id, frame);
    if (this.#opening++ === 0) this.#access.open();
    void frame.opened.then(() => {
      if (--this.#opening === 0) this.#access.close();
    });
    void frame.removed.then(() => this.#frames.delete(frame.id));
    frame.run('(element, address) => (element.src = address)', options.address);
    return frame;
  }

  async #listen(): Promise<void> {
    this.#isListening = true;
    this.page.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
      const session = this.page.child(sessionId);
      this.#frames.get(targetId)?.attach(session);
      session.post('Runtime.runIfWaitingForDebugger');
    });
    this.page.on('Target.detachedFromTarget', ({ sessionId }) => this.page.endChild(sessionId));
    // A page that can't be reached may come to stand in the window's own process.
    this.page.on('Page.frameNavigated', ({ frame }) => this.#frames.get(frame.id)?.navigated(frame));
    await this.page.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }],
    });
  }
}

class BrowserFrame implements Frame {
  readonly #events: Events<FrameEvents>;
  /** The documents' script worlds that may use the bridge, and whether they may learn something from it. */
  readonly #callers = new Map<number, boolean>();
  readonly #allowance = new Allowance(MOST_CALLS);
  #isLoud = false;
  #address: string;
  #setOpened!: () => void;
  #setRemoved!: () => void;
  /** The first document is there, or will never come. */
  readonly opened = new Promise<void>((resolve) => (this.#setOpened = resolve));
  readonly removed = new Promise<void>((resolve) => (this.#setRemoved = resolve));
  #session: Session | undefined;
  #isRemoved = false;

  constructor(
    readonly id: string,
    private readonly element: string,
    private readonly page: Session,
    private readonly options: FrameOptions,
    private readonly log: RuntimeLog,
  ) {
    this.#address = options.address;
    this.#events = new Events((error) => log.error('event of a frame:', error));
  }

  /** Runs a function in the window's page with the frame's element. */
  run(script: string, argument?: unknown): void {
    this.page.post('Runtime.callFunctionOn', {
      objectId: this.element,
      functionDeclaration: `function (argument) { (${script})(this, argument); }`,
      arguments: [{ value: argument }],
    });
  }

  /** The frame's page stands still until the commands here have come, so nothing may wait. */
  attach(session: Session): void {
    this.#session = session;
    this.#callers.clear();
    this.#listen(session);
    session.post('Page.enable');
    session.post('Runtime.enable');
    new FrameAccess(session, (frameId) => frameId === this.id).open();
    session.post('Page.addScriptToEvaluateOnNewDocument', { source: GUARD, runImmediately: true });
    const { bridge, userAgent } = this.options;
    if (userAgent) session.post('Network.setUserAgentOverride', { userAgent });
    if (!bridge) return;
    session.post('Runtime.addBinding', { name: BINDING });
    session.post('Page.addScriptToEvaluateOnNewDocument', { source: bridgeSource(bridge), runImmediately: true });
  }

  get address(): string {
    return this.#address;
  }

  navigated({ id, url, urlFragment = '', unreachableUrl }: Protocol.Page.Frame): void {
    if (id !== this.id) return;
    this.#address = unreachableUrl ?? url + urlFragment;
    if (!unreachableUrl) return;
    // Without the query, which may hold a sign-in's code.
    const { origin, pathname } = new URL(unreachableUrl);
    this.#emit('loadFailed', { code: -2, text: `${origin}${pathname} can't be reached` });
  }

  on<E extends keyof FrameEvents>(event: E, listener: (...args: FrameEvents[E]) => void): Dispose {
    return this.#events.on(event, listener);
  }

  show(): void {
    this.run("(element) => { if (element.style.visibility) { element.style.visibility = ''; element.focus(); } }");
  }

  load(address: string): void {
    const { protocol, href } = new URL(address, this.#address);
    if (/^https?:$/.test(protocol)) this.run('(element, address) => (element.src = address)', href);
  }

  goBack(): void {
    this.#session?.post('Runtime.evaluate', { expression: 'history.back()' });
  }

  async readTitle(): Promise<string> {
    // A page that was just told of its new address sets the title now.
    const expression = 'new Promise((resolve) => setTimeout(() => resolve(document.title)))';
    const answer = await this.#session?.send('Runtime.evaluate', { expression, awaitPromise: true });
    return String(answer?.result.value ?? '');
  }

  async insertStyle(css: string): Promise<void> {
    await this.#session?.call(
      "(textContent) => void document.head.append(Object.assign(document.createElement('style'), { textContent }))",
      css,
    );
  }

  remove(): void {
    if (this.#isRemoved) return;
    this.#isRemoved = true;
    this.#setOpened();
    this.#setRemoved();
    this.run('(element) => element.remove()');
    // The debugger would hold the element, and with it the frame's window.
    this.page.post('Runtime.releaseObject', { objectId: this.element });
  }

  #emit<E extends keyof FrameEvents>(event: E, ...args: FrameEvents[E]): void {
    if (event === 'loaded' || event === 'loadFailed') this.#setOpened();
    if (!this.#isRemoved) this.#events.emit(event, ...args);
  }

  #listen(session: Session): void {
    /** Whether a page has come of which nobody has heard yet that it has loaded. */
    let isLoading = false;
    const loaded = () => {
      if (isLoading) this.#emit('loaded');
      isLoading = false;
    };
    session.on('Page.loadEventFired', loaded);
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === this.id) this.#emit('started');
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === this.id) this.#emit('stopped');
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === this.id) {
        // Of a page that leads on quickly the browser may never tell that it has loaded.
        loaded();
        isLoading = !frame.unreachableUrl;
      }
      this.navigated(frame);
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== this.id) return;
      this.#address = url;
      this.#emit('moved');
    });
    // The browser takes one window a click for the person's wish.
    session.on('Page.windowOpen', ({ url, userGesture }) => {
      if (userGesture) this.#emit('newWindow', { address: url });
    });
    session.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
      if (disposition !== 'currentTab') this.#emit('newWindow', { address: url });
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const isOurs = (context.auxData as { frameId?: string } | undefined)?.frameId === this.id;
      const { origins = [], isOpen } = this.options.bridge ?? {};
      const isTrusted = origins.includes(context.origin);
      if (isOurs && (isTrusted || isOpen)) this.#callers.set(context.id, isTrusted);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#callers.delete(executionContextId));
    session.on('Runtime.executionContextsCleared', () => this.#callers.clear());
    session.on('Runtime.bindingCalled', (call) => void this.#called(session, call));
    session.on('Runtime.consoleAPICalled', (call) => this.#emit('console', consoleMessage(call)));
  }

  async #called(session: Session, { name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent): Promise<void> {
    const isTrusted = this.#callers.get(executionContextId);
    if (name !== BINDING || isTrusted === undefined) return;
    const isHeard = this.#allowance.take(payload.length);
    if (!isHeard && !this.#isLoud) {
      this.#isLoud = true;
      this.log.warn('a frame says more than it may; the rest is not heard');
    }
    const [id, key, ...args] = readCall(payload);
    if (key === undefined) return;
    const { calls = [], asks = {} } = this.options.bridge ?? {};
    if (id === 0) {
      if (isHeard && calls.includes(key)) this.#emit('call', key, ...args);
    } else if (isTrusted && Object.hasOwn(asks, key)) {
      const answer = isHeard && (await Promise.resolve().then(asks[key]).catch(() => false));
      const value = JSON.stringify(answer) ?? 'undefined';
      session.post('Runtime.evaluate', { expression: `${ANSWER}(${Number(id)}, ${value})`, contextId: executionContextId });
    }
  }
}
