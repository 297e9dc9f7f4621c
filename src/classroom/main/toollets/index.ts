import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { eventBus, report, scopedLogger, server } from '@/framework/main';
import { followLanguage } from '@/langs/main/followLanguage';
import type { Application } from '@/main/application';
import type { AppWindow } from '@/platform/runtime/main';
import { CLASSROOM_EVENTS, CLASSROOM_MAIN_EVENTS, TOOLLET_CALL } from '../../common/messages';
import {
  TOOLLET_SERVICE,
  type ToolletCall,
  type ToolletDescriptor,
  type ToolletMessage,
  type ToolletReply,
} from '../../common/toollets';
import { ToolletPackages } from './packages';
import { addFiles } from './studentFiles';
import { Toollet } from './toollet';

const logger = scopedLogger('classroom-toollet-handler', 'classroom');

/** The teaching tools of the running lesson. */
export class Toollets {
  list: readonly ToolletDescriptor[] = [];
  classId = '';
  readonly #open = new Map<string, Toollet>();

  constructor(
    private readonly app: Application,
    private readonly packages: ToolletPackages,
    private readonly classroomWindow: () => AppWindow | undefined,
  ) {}

  get openIds(): string[] {
    return [...this.#open.keys()];
  }

  open(toolId: string, opener: AppWindow): void {
    const running = this.#open.get(toolId);
    if (running) return running.focus();
    const descriptor = this.list.find(({ id }) => id === toolId);
    if (!descriptor) return logger.error('This tool is not in the list:', toolId);
    const toollet = new Toollet(descriptor, this.app);
    this.#open.set(toolId, toollet);
    this.#report('661810901', 'OpenToollet', descriptor);
    toollet.open(this.packages, opener, () => this.#close(toollet)).catch((error: unknown) => this.#fail(toollet, error));
  }

  /** The lesson ends: the students hear that its tools are closed. */
  closeAll(): void {
    for (const [toolId, toollet] of this.#open) {
      const meta = { toolId, to: 'students' } as const;
      this.#toClassroom({ channel: 'Toollet.forceClose', meta, data: {} });
      toollet.destroy();
    }
    this.#open.clear();
    for (const tool of this.list) this.#report('661810902', 'CloseToollet', tool);
  }

  /** What a tool asks for. */
  take(window: AppWindow, [name, argument, number]: ToolletCall): void | Promise<void> {
    const toollet = [...this.#open.values()].find((each) => each.owns(window));
    if (!toollet) return;
    switch (name) {
      case 'post': {
        const messageId = randomUUID();
        const { channel, meta, data } = argument;
        this.#toClassroom({ channel, meta: { ...meta, toolId: toollet.descriptor.id, messageId }, data });
        return toollet.tell('posted', messageId, number);
      }
      case 'place':
        return toollet.place(argument);
      case 'close':
        return this.#close(toollet);
      case 'closing':
        return toollet.heardOfClosing();
      case 'loud':
        return logger.warn('[Toollet] says more than it may; the rest is not heard:', toollet.descriptor.id);
      case 'failed':
        return this.#fail(toollet, 'its entry script could not be run');
    }
  }

  reply(reply: ToolletReply): void {
    this.#open.get(reply.toolId)?.tell('reply', reply);
  }

  async bring(message: ToolletMessage): Promise<void> {
    const toollet = this.#open.get(message.meta.toolId ?? '');
    if (!toollet) return;
    await addFiles(message, toollet.ended);
    toollet.tell('message', message);
  }

  tellAll(tell: (toollet: Toollet) => void): void {
    this.#open.forEach(tell);
  }

  #toClassroom(message: ToolletMessage): void {
    const window = this.classroomWindow();
    if (window) window.page.send(CLASSROOM_EVENTS.TOOL_MESSAGE, message);
    else logger.info('Toollet postMessage no classroomWindow');
  }

  #close(toollet: Toollet): void {
    if (this.#forget(toollet)) this.#report('661810902', 'CloseToollet', toollet.descriptor);
    toollet.destroy();
  }

  #fail(toollet: Toollet, reason: unknown): void {
    if (!this.#forget(toollet)) return;
    logger.error('[Toollet] Toollet Open Failed', toollet.descriptor.id, reason);
    this.classroomWindow()?.page.send(CLASSROOM_EVENTS.TOOL_FAILED);
    toollet.destroy();
  }

  /** False when it is forgotten already: one that is closed while it loads ends with an error, which is none. */
  #forget(toollet: Toollet): boolean {
    const { id } = toollet.descriptor;
    return this.#open.get(id) === toollet && this.#open.delete(id);
  }

  #report(eventId: string, label: string, { id, name }: ToolletDescriptor): void {
    report(eventId, label, { toolId: id, toolName: name, classId: this.classId });
  }
}

export async function installToollets(app: Application, classroomWindow: () => AppWindow | undefined): Promise<Toollets> {
  const { messages, userData } = app.runtime;
  const toollets = new Toollets(app, new ToolletPackages(join(userData, 'Toollets')), classroomWindow);
  server.registerService(TOOLLET_SERVICE, { getToolletMap: () => toollets.openIds });

  const { TOOL_LIST, CLASS_ID, OPEN_TOOL, TOOL_REPLY, STUDENT_MESSAGE } = CLASSROOM_MAIN_EVENTS;
  messages.on(TOOL_LIST, (_sender, list) => void (toollets.list = list));
  messages.on(CLASS_ID, (_sender, classId) => void (toollets.classId = classId || ''));
  messages.on(OPEN_TOOL, ({ window }, toolId) => toollets.open(toolId, window));
  messages.on(TOOL_REPLY, (_sender, reply) => toollets.reply(reply));
  messages.on(STUDENT_MESSAGE, (_sender, message) => toollets.bring(message));
  messages.on(TOOLLET_CALL, ({ window }, call) => toollets.take(window, call));

  eventBus.on('main-update-state', (path, total) => {
    if (path === 'classroom.studentsLength') toollets.tellAll((toollet) => toollet.tell('students', total as number));
  });
  await followLanguage(() => toollets.tellAll((toollet) => toollet.speak()));
  return toollets;
}
