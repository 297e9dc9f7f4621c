import { serviceKey } from '@/framework/common/service';
import { WINDOW_KIND } from '@/framework/common/windows';

/** A teaching tool as the classroom server lists it. */
export interface ToolletDescriptor {
  id: string;
  /** Also the name of its folder, and the title of its window. */
  name: string;
  /** Address of its picture. */
  iconUri?: string;
  /** Address of the zip package. */
  downLoadUri: string;
  /** SHA-256 of the package, in small hexadecimal letters. */
  fileSign: string;
  /** JSON text of `ToolletPreference`. */
  preference: string;
}

export interface ToolletPreference {
  pc?: {
    window?: {
      /** Content pixels. */
      size?: { width?: number; height?: number };
      /** With `show` the window has the system's frame, and the tool decides what its close button does. */
      menu?: { show?: boolean };
    };
  };
}

/** Between a tool and the people of the lesson. */
export interface ToolletMessage {
  channel: ToolletChannel;
  meta: ToolletMeta;
  data: Record<string, unknown>;
}

export type ToolletChannel =
  | 'Toollet.message'
  /** An answer board for the students, or a student's answer. */
  | 'Toollet.studentInput'
  /** A link that the students are to open. */
  | 'Toollet.studentNavigator'
  /** The tool has closed. */
  | 'Toollet.forceClose';

export interface ToolletMeta {
  toolId?: string;
  /** UUID, given by the controller to what a tool sends. */
  messageId?: string;
  to?: 'teacher' | 'students' | object[];
  target?: 'AnswerBoard';
  action?: 'open' | 'close';
  type?: string;
  /** Milliseconds as text; "-1" for no limit. */
  timeLimit?: string;
  [field: string]: unknown;
}

/** What a question to the students can ask for: a letter or several, a text, pictures, the visit of a page. */
export const QUESTION_KINDS = ['select', 'text', 'file', 'link'] as const;
export type QuestionKind = (typeof QUESTION_KINDS)[number];

/** In one answer: how many, and of how many megabytes each. */
export const ANSWER_PICTURES = { most: 3, largest: 10 };

/** What became of a tool's message: `code` 0 when it went out. */
export interface ToolletReply {
  code: number | string;
  messageId: string;
  toolId: string;
  /** How many people it went to. */
  studentsTotal: number;
  [field: string]: unknown;
}

/** How the window around a tool speaks, whose questions to the person have two buttons. */
export interface ToolletWindowLanguage {
  dir: 'ltr' | 'rtl';
  ok: string;
  cancel: string;
}

/** What the page of a tool's window finds as `handed`. */
export interface ToolletWindowStart {
  title: string;
  /** Scheme, host and port of the tool's own pages. */
  origin: string;
  language: ToolletWindowLanguage;
}

/** All that a tool may know of the client. */
export interface ToolletSystemInfo {
  deviceType: number;
  deviceId: string;
  countryCode?: string;
  appVersion: string;
  locale: string;
  /** Address below which the files of the tool's package are. */
  rootPath: string;
}

/** What a tool may ask for. Which tool asks is known from its window. */
export type ToolletCall =
  /** The tool's own number tells its messages apart until they have their id. */
  | [name: 'post', message: ToolletMessage, number: number]
  | [name: 'close']
  /** It has heard that the person wants to close the window. */
  | [name: 'closing']
  | [name: 'place', place: { position?: { x: number; y: number }; size?: { width: number; height: number } }]
  /** It says more than it may. */
  | [name: 'loud']
  /** Its entry script could not be run. */
  | [name: 'failed'];

/** What a tool is told. */
export type ToolletNotice =
  /** Its files are there: its entry script can run. */
  | [name: 'ready', tool: { toolId: string; menu: { show: boolean } }, info: ToolletSystemInfo]
  /** Its message has gone to the classroom, under this id. */
  | [name: 'posted', messageId: string, number: number]
  | [name: 'reply', reply: ToolletReply]
  | [name: 'message', message: ToolletMessage]
  | [name: 'students', total: number]
  | [name: 'language', code: string, language: ToolletWindowLanguage]
  /** The person has pressed the window's close button. */
  | [name: 'close'];

/** The tools as a service: which ones are open. */
export interface ToolletService {
  getToolletMap(): string[];
}
export const TOOLLET_SERVICE = serviceKey<ToolletService>('toollet', [WINDOW_KIND.CLASSROOM]);

declare module '@/framework/common/stores' {
  interface StateValues {
    /** Written by the classroom window. */
    'classroom.studentsLength': number;
  }
  interface ConfigValues {
    /** Bytes up to which a student's file is fetched for a tool. */
    'my.studentFileLimit': number;
  }
}
