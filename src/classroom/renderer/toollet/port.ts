import type { ToolletCall, ToolletNotice } from '../../common/toollets';

/** What a tool's page sends to the window around it. */
export type FromTool =
  | ToolletCall
  | [name: 'toast', text: string]
  | [name: 'confirm', text: string];

export type ToTool =
  | ToolletNotice
  | [name: 'confirmed', isConfirmed: boolean]
  /** Its message goes nowhere: it says more than it may. */
  | [name: 'unheard', number: number];
