import { UPDATER } from '@/common/updater';
import { client } from '@/framework/renderer';
import { END_REASON } from '@/platform/media/renderer/liveCast';
import { runtime } from '@/platform/runtime/renderer';
import { CLASSROOM_MAIN_EVENTS, DESK_EVENTS } from '../../../common/messages';
import { $alertDialog } from '../../components/alertDialog';

export function closeClassroomWindow(): void {
  runtime.send(CLASSROOM_MAIN_EVENTS.FOCUS_MAIN);
  runtime.send(DESK_EVENTS.REFRESH_COURSES);
  runtime.send(CLASSROOM_MAIN_EVENTS.CLOSE);
}

/** What the person can do about it, under a catalogue key; `later` is the key of the other choice, if there is one. */
interface Remedy {
  label: string;
  later?: string;
  take(): unknown;
}

/** Why somebody can't be in the lesson: a catalogue key, or a text. Without any the window closes silently. */
export class NoEntry extends Error {
  constructor(
    readonly reason: string,
    readonly remedy?: Remedy,
  ) {
    super(reason);
  }
}

export const upgradeNeeded = () =>
  new NoEntry('KVT_Liveportal_UpgradeNewVersion', {
    label: 'KVT_Liveportal_CheckForUpdates',
    later: 'KVT_Liveportal_LaterUpdate',
    take: () => client.getService(UPDATER).checkUpdates('classroom'),
  });

/** Tells the reason. True when the person has taken the remedy, or knows that there is none. */
export async function offerRemedy({ reason, remedy }: NoEntry, comesByItself = false): Promise<boolean> {
  const hasChoice = remedy?.later !== undefined;
  try {
    await $alertDialog({
      alertClass: 'alert-close-dialog',
      alertTitle: 'KVT_Liveportal_Remind',
      alertText: reason,
      alertConfirm: remedy?.label ?? 'KVT_Liveportal_Knowed',
      alertCancel: remedy?.later,
      needCancel: hasChoice,
      alertIcon: hasChoice,
      comesByItself,
    });
  } catch {
    return false;
  }
  await remedy?.take();
  return true;
}

/** What those read who are out of a class, and so of its lesson. */
export const OUT_OF_CLASS: Record<string, string> = {
  [END_REASON.CLASS_LEFT]: 'KVT_Liveportal_ClassExistSuc',
  [END_REASON.CLASS_REMOVED]: 'KVT_Liveportal_ClassRemoved',
  [END_REASON.CLASS_DISBANDED]: 'KVT_Liveportal_ClassDismissSuc',
};

/** Tells why somebody is out of the lesson; the window closes with it. */
export async function tellEnd(reason: NoEntry): Promise<void> {
  await offerRemedy(reason, true);
  closeClassroomWindow();
}

/** Tells why somebody doesn't get into the lesson; the window closes with it. Errors that aren't a `NoEntry` count as `otherwise`. */
export async function showErrorDialog(error: unknown, otherwise: string): Promise<void> {
  const known = error instanceof NoEntry ? error : new NoEntry(otherwise);
  if (known.reason) await offerRemedy(known);
  closeClassroomWindow();
}
