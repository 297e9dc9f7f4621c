import type { Protocol } from 'devtools-protocol';
import { Events } from '../common/events';
import type { Session } from './devtools';
import type { Dispose, Frame, FrameBridge, FrameEvents, FrameOptions, RuntimeLog } from './types';

/** No way out: a frame can't replace the window's page, and what it opens is refused like any other window. */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-popups';
const BINDING = 'orvaneFrameCall';

/** Makes the frame's element in the window's page. */
const elementSource = ({ title, top }: FrameOptions) => `{
  const element = document.createElement('iframe');
  element.title = ${JSON.stringify(title)};
  element.setAttribute('sandbox', '${SANDBOX}');
  element.style.cssText = 'position: fixed; inset: ${top}px 0 0; width: 100%; height: calc(100% - ${top}px);' +
    'border: 0; background: #fff; visibility: hidden';
  document.body.appendChild(element);
}`;

/** Runs in each page of the frame before the page's own scripts, and gives it the bridge. */
const bridgeSource = ({ name, answers, calls, origins }: FrameBridge) => `{
  const call = self.${BINDING};
  delete self.${BINDING};
  if (parent === top && self !== top && ${JSON.stringify(origins)}.includes(location.origin)) {
    const bridge = {};
    for (const [name, value] of Object.entries(${JSON.stringify(answers)})) bridge[name] = () => structuredClone(value);
    for (const name of ${JSON.stringify(calls)}) bridge[name] = (argument) => call(JSON.stringify([name, argument]));
    Object.defineProperty(self, ${JSON.stringify(name)}, { value: Object.freeze(bridge) });
  }
}`;

/** The frames of one window's page. */
export class Frames {
  readonly #frames = new Map<string, BrowserFrame>();
  #isListening = false;

  constructor(
    private readonly page: Session,
    private readonly log: RuntimeLog,
  ) {}

  async open(options: FrameOptions): Promise<Frame> {
    if (!/^https?:\/\//i.test(options.address)) throw new Error('A frame shows http and https only.');
    if (!this.#isListening) await this.#listen();
    const { result } = await this.page.send('Runtime.evaluate', { expression: elementSource(options) });
    const objectId = result.objectId!;
    const { node } = await this.page.send('DOM.describeNode', { objectId });
    const frame = new BrowserFrame(node.frameId!, objectId, this.page, options, this.log, () => this.#frames.delete(frame.id));
    this.#frames.set(frame.id, frame);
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
  /** The documents' script worlds that may use the bridge. */
  readonly #callers = new Set<number>();
  #session: Session | undefined;
  #isRemoved = false;

  constructor(
    readonly id: string,
    private readonly element: string,
    private readonly page: Session,
    private readonly options: FrameOptions,
    log: RuntimeLog,
    private readonly removed: () => void,
  ) {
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
    const { bridge } = this.options;
    if (!bridge) return;
    session.post('Runtime.addBinding', { name: BINDING });
    session.post('Page.addScriptToEvaluateOnNewDocument', { source: bridgeSource(bridge), runImmediately: true });
  }

  navigated({ id, unreachableUrl }: Protocol.Page.Frame): void {
    if (id !== this.id || !unreachableUrl) return;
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

  async insertStyle(css: string): Promise<void> {
    const expression = `document.head.append(Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(css)} }))`;
    await this.#session?.send('Runtime.evaluate', { expression });
  }

  remove(): void {
    if (this.#isRemoved) return;
    this.#isRemoved = true;
    this.removed();
    this.run('(element) => element.remove()');
  }

  #emit<E extends keyof FrameEvents>(event: E, ...args: FrameEvents[E]): void {
    if (!this.#isRemoved) this.#events.emit(event, ...args);
  }

  #listen(session: Session): void {
    session.on('Page.loadEventFired', () => this.#emit('loaded'));
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === this.id) this.#emit('stopped');
    });
    session.on('Page.frameNavigated', ({ frame }) => this.navigated(frame));
    session.on('Page.windowOpen', ({ url }) => this.#emit('newWindow', { address: url }));
    session.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
      if (disposition !== 'currentTab') this.#emit('newWindow', { address: url });
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const isOurs = (context.auxData as { frameId?: string } | undefined)?.frameId === this.id;
      if (isOurs && this.options.bridge?.origins.includes(context.origin)) this.#callers.add(context.id);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#callers.delete(executionContextId));
    session.on('Runtime.executionContextsCleared', () => this.#callers.clear());
    session.on('Runtime.bindingCalled', (call) => this.#called(call));
    session.on('Runtime.consoleAPICalled', ({ args }) => {
      this.#emit('console', { text: args.map(({ value, description }) => description ?? String(value)).join(' ') });
    });
  }

  #called({ name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent): void {
    if (name !== BINDING || !this.#callers.has(executionContextId)) return;
    const [key, argument] = JSON.parse(payload) as [string, unknown];
    if (this.options.bridge?.calls.includes(key)) this.#emit('call', key, argument);
  }
}
