/*
 * Runs in a tool's page and connects the tool's script with the application around it through a
 * single `MessagePort`. The port comes with a window message; the `ready` message on it then
 * brings the tool's data and loads its script, which finds the global `classroom` already in
 * place. What the tool sends waits in `leaving` under a local number, moves to `pending` once the
 * classroom has given it an id, and is settled by the reply. Callbacks stay on this side, as
 * functions can't be posted through a port.
 */
import { APPLICATION_HOST } from '@/platform/runtime/common/wire';
import { guardPage } from '@/platform/runtime/renderer/guard';
import type { ToolletChannel, ToolletMessage, ToolletMeta, ToolletReply, ToolletSystemInfo } from '../../common/toollets';
import type { FromTool, ToTool } from './port';

/* Gives a tool's page the object `classroom`, its only way out. */

interface Sending {
  meta?: ToolletMeta;
  data?: Record<string, unknown>;
  /** The message has gone out to the students. */
  success?: (reply: ToolletReply) => void;
  fail?: (reply: ToolletReply) => void;
}

interface Tool {
  toolId: string;
  menu: { show: boolean };
}

type Notified = {
  ready: Tool;
  close: { toolId: string };
  language: string;
  'Toollet.message': ToolletMessage;
  'Toollet.studentInput': ToolletMessage;
  'Toollet.studentNavigator': ToolletMessage;
};

const listeners = new Map<keyof Notified, ((value: never) => void)[]>();
/** Messages that the classroom hasn't got yet, by number. */
const leaving = new Map<number, Sending>();
/**
 * The id of a message is known only after the classroom has taken it, so until then this number
 * links the two.
 */
let lastNumber = 0;
/** Messages that the students haven't got yet, by id. */
const pending = new Map<string, Sending>();
let port: MessagePort | undefined;
let tool: Tool;
let info = {} as ToolletSystemInfo;
let studentTotal = 0;
let confirming: { ok?: () => void; cancel?: () => void } | undefined;

/**
 * Until the port has come, messages are dropped without an error.
 */
const post = (message: FromTool) => port?.postMessage(message);

const on =
  <Name extends keyof Notified>(name: Name) =>
  (callback: (value: Notified[Name]) => void) =>
    void listeners.set(name, [...(listeners.get(name) ?? []), callback]);

/**
 * Returns whether anybody listens; `close` depends on that answer.
 */
function tell<Name extends keyof Notified>(name: Name, value: Notified[Name]): boolean {
  const callbacks = (listeners.get(name) ?? []) as ((value: Notified[Name]) => void)[];
  for (const callback of callbacks) callback(value);
  return callbacks.length > 0;
}

const sender =
  (channel: ToolletChannel, preset: ToolletMeta = {}) =>
  ({ meta, data = {}, ...callbacks }: Sending) => {
    leaving.set(++lastNumber, callbacks);
    // The tool's own `meta` comes last and can override the preset.
    post(['post', { channel, meta: { ...preset, ...meta }, data }, lastNumber]);
  };

/**
 * Takes the entry out, so a number can be used up only once.
 */
function takeLeaving(number: number): Sending | undefined {
  const sending = leaving.get(number);
  leaving.delete(number);
  return sending;
}

function settle(reply: ToolletReply): void {
  const sending = pending.get(reply.messageId);
  // Removed before the callbacks run, so a second reply with the same id calls nothing.
  pending.delete(reply.messageId);
  // The code may be a number or a text: 0 and '0' are a success, while 'TOO_MUCH' becomes NaN and
  // fails.
  if (Number(reply.code) === 0) sending?.success?.(reply);
  else sending?.fail?.(reply);
}

/** Runs the tool's entry script, then tells it that all is there. */
function start(): void {
  const script = document.createElement('script');
  script.src = `${info.rootPath}/index.js`;
  script.onerror = () => post(['failed']);
  // Fires after the script has run, so an `onReady` registered at its top level is already in the
  // list.
  script.onload = () => {
    document.getElementById('toollet-loading')?.remove();
    tell('ready', tool);
  };
  document.body.append(script);
}

function receive(message: ToTool): void {
  switch (message[0]) {
    case 'ready':
      [, tool, info] = message;
      return start();
    case 'posted':
      return void pending.set(message[1], takeLeaving(message[2])!);
    case 'unheard':
      // This message never got an id, so the failure reply is made up here.
      return takeLeaving(message[1])?.fail?.({ code: 'TOO_MUCH', messageId: '', toolId: tool.toolId, studentsTotal: 0 });
    case 'reply':
      return settle(message[1]);
    case 'message': {
      const { channel } = message[1];
      // All other channels go to the listeners of `onMessage`.
      const isForStudents = channel === 'Toollet.studentInput' || channel === 'Toollet.studentNavigator';
      return void tell(isForStudents ? channel : 'Toollet.message', message[1]);
    }
    case 'students':
      studentTotal = message[1];
      return;
    case 'language':
      // Kept in `info` as well, so `getSystemInfo` gives the new language even to a tool that
      // doesn't listen for changes.
      info.locale = message[1];
      return void tell('language', message[1]);
    case 'close':
      post(['closing']);
      // With no listener the page closes at once; otherwise the tool has to call `classroom.close`
      // itself when it is done.
      if (!tell('close', { toolId: tool.toolId })) post(['close']);
      return;
    case 'confirmed': {
      const { ok, cancel } = confirming ?? {};
      // Cleared before the callback, so that `ok` or `cancel` can ask the next question.
      confirming = undefined;
      return message[1] ? ok?.() : cancel?.();
    }
  }
}

const toStudents = { to: 'students', target: 'AnswerBoard' } as const;

const classroom = {
  onReady: on('ready'),
  /** Another tool's place is nobody's business. */
  getSystemInfo: ({ toolId }: { toolId?: string } = {}) => ({
    ...info,
    screen: { width: screen.width, height: screen.height },
    rootPath: toolId === undefined || toolId === tool.toolId ? info.rootPath : undefined,
  }),
  // The last number the application has sent, 0 before the first.
  getStudentTotal: () => studentTotal,
  postMessage: sender('Toollet.message'),
  onMessage: on('Toollet.message'),
  popupStudentInput: sender('Toollet.studentInput'),
  onStudentInput: on('Toollet.studentInput'),
  closeStudentInput: sender('Toollet.studentInput', { ...toStudents, action: 'close' }),
  popupStudentNavigator: sender('Toollet.studentNavigator', {
    ...toStudents,
    action: 'open',
    type: 'link',
    timeLimit: '-1',
  }),
  onStudentNavigator: on('Toollet.studentNavigator'),
  closeStudentNavigator: sender('Toollet.studentNavigator', { ...toStudents, action: 'close' }),
  showToast: (text: string) => post(['toast', text]),
  /** From now on the tool decides what the window's close button does. */
  onClose: on('close'),
  /** One question at a time; another one meanwhile isn't asked. */
  showConfirm({ msg, ok, cancel }: { msg: string; ok?: () => void; cancel?: () => void }) {
    // Neither callback of the question that is turned away will be called.
    if (confirming) return;
    confirming = { ok, cancel };
    post(['confirm', msg]);
  },
  close: () => post(['close']),
  onLanguageChange: on('language'),
  // Passes on these two fields only, whatever else the tool's object holds.
  resetSizePosition: ({ position, size }: Extract<FromTool, ['place', unknown]>[1]) => post(['place', { position, size }]),
};

Object.assign(globalThis, { classroom });
guardPage();
addEventListener('message', ({ source, origin, ports: [given] }) => {
  // The message has to come from the embedding window and from the application's host, with this
  // page's own protocol and port.
  const isApplication = source === parent && origin === `${location.protocol}//${APPLICATION_HOST}:${location.port}`;
  // The first port stays for the life of the page; later ones are ignored.
  if (!isApplication || !given || port) return;
  port = given;
  // Setting `onmessage` also starts the port, so messages that were queued before are delivered
  // now.
  port.onmessage = ({ data }: MessageEvent<ToTool>) => receive(data);
});
