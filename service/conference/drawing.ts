/*
 * Answers the requests of people in a meeting to begin, change and end the drawing on a shared
 * screen. A handler gets the place of the person asking; #as works out that person's rights and
 * #if turns the result into an answer code. Drawings holds the state by meeting, and what it
 * reports goes out through places.tell. A drawing counts only while its creator's device is
 * sharing, which is checked when it is looked up.
 */
import type { DrawingRequests } from '@/platform/media/common/drawing';
import type { Outcome } from '@/platform/media/common/meetingLine';
import { MEETING_CODE } from '@/platform/media/common/meetings';
import { flag, texts } from '../checks';
import { Drawings, type Drawer } from '../drawings';
import type { Place, Places } from './places';

const { OK, FORBIDDEN } = MEETING_CODE;

/** Everything, or what is one's own. */
const PERMISSION = { ownerPermission: 63, chairmanPermission: 63, otherPermission: 17 };

/**
 * The request is Partial, so a handler has to cope with missing fields.
 */
type Handler<Name extends keyof DrawingRequests> = (place: Place, request: Partial<DrawingRequests[Name][0]>) => Outcome;

/** What people draw on the shared screen of one of them. */
export class MeetingDrawings {
  readonly #drawings: Drawings;

  constructor(private readonly places: Places) {
    // The test is against undefined, so that a falsy value such as 0 would still be looked up as
    // somebody's place.
    this.#drawings = new Drawings((conferenceId, drawing, but) => {
      places.tell(conferenceId, { drawing }, but === undefined ? undefined : places.get(conferenceId, but));
    });
  }

  /** It ends with the share. */
  of(conferenceId: string) {
    const drawing = this.#drawings.of(conferenceId);
    if (!drawing) return undefined;
    const { creator, creatorDeviceId } = drawing;
    // User and device must both match: the same user sharing from another device does not keep the
    // drawing. If the creator has left, the lookup gives undefined and the drawing is ended too,
    // so merely reading can end one.
    if (this.places.ofDevice(conferenceId, creator, creatorDeviceId)?.record.shareState === 1) return drawing;
    this.#drawings.end(conferenceId);
    return undefined;
  }

  /** What was shared has changed. */
  end(conferenceId: string): void {
    this.#drawings.end(conferenceId);
  }

  readonly handlers: { [Name in keyof DrawingRequests]: Handler<Name> } = {
    beginDrawing: ({ conferenceId, record }, { allCanAnnotate, annotateUserIds, isInPicture }) => {
      if (!record.shareState) return { code: FORBIDDEN };
      // Values other than 1 and 2 become 0, which leaves drawing to the sharer and the host. A
      // request with 7, for example, admits no one else.
      const permissionSettings = {
        allCanAnnotate: allCanAnnotate === 1 || allCanAnnotate === 2 ? allCanAnnotate : (0 as const),
        annotateUserIds: texts(annotateUserIds),
      };
      this.#drawings.begin(conferenceId, {
        creator: record.userId,
        creatorDeviceId: record.deviceId,
        annotatePermission: { ...PERMISSION, permissionSettings },
        isInPicture: flag(isInPicture),
      });
      return { code: OK };
    },
    endDrawing: (place) => this.#if(place.record.shareState === 1, () => this.#drawings.end(place.conferenceId)),
    draw: (place, request) => this.#as(place, (drawer) => this.#drawings.draw(place.conferenceId, drawer, request)),
    erase: (place, request) => this.#as(place, (drawer) => this.#drawings.erase(place.conferenceId, drawer, request)),
    clearLines: (place, { clearType }) => this.#as(place, (drawer) => this.#drawings.clear(place.conferenceId, drawer, clearType)),
  };

  /**
   * The work runs only if it is allowed. Just an explicit false from it counts as a refusal; work
   * that returns nothing is answered with OK.
   */
  #if(isAllowed: boolean, work: () => boolean | void): Outcome {
    return { code: isAllowed && work() !== false ? OK : FORBIDDEN };
  }

  /**
   * Sharer and host pass with 63 whatever the settings say. With allCanAnnotate 2, a listed guest
   * passes with 17 and an unlisted one is refused before the work runs.
   */
  #as(place: Place, work: (drawer: Drawer) => boolean | void): Outcome {
    const { userId, role, shareState } = place.record;
    const permission = this.of(place.conferenceId)?.annotatePermission;
    if (!permission) return { code: FORBIDDEN };
    const { allCanAnnotate, annotateUserIds } = permission.permissionSettings;
    const hasAll = shareState === 1 || role === 1;
    const isMeant = allCanAnnotate === 1 || (allCanAnnotate === 2 && annotateUserIds.includes(userId));
    const rights = hasAll ? permission.ownerPermission : permission.otherPermission;
    return this.#if(hasAll || isMeant, () => work({ uid: place.uid, rights }));
  }
}
