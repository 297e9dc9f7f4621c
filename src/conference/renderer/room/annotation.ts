/*
 * Lets people draw on a shared picture, whether this person shares it or somebody else does. Both
 * ways work out the person's rights first, then open the window with the tools and switch the pen
 * on. The window hangs on one shared value, band: setting it shows the tools at once, emptying it
 * hides them. What is clicked there comes back through heed, and follow has to be called once for
 * the media client's events to arrive.
 */
import { computed, reactive, shallowRef, watch } from 'vue';
import { bandOn, type BandBrushMessage, type Place, type ShareBand } from '@/common/offers/share';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { AnnotatePermission, AnnotationDoc } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { useConferenceStore } from '../store';
import type { People } from './people';
import type { Windows } from './sharing';

const logger = scopedLogger('annotation', 'conference');

const RED = 0xff0000;
/** How names stand beside what people draw. */
const NAME_TIP = [0xffffffff, 18, 0x7d0fffff] as const;

const BAND = { width: 40, height: 341, top: 300 };

/** Digits of the permission, from the left. */
const ERASE_ALL = 4;
/**
 * Counted from the left of six digits, so index 4 is the bit worth 2 and index 5 the bit worth 1.
 * Rights of 17 read 010001: own lines may be erased, those of others not.
 */
const ERASE_OWN = 5;

interface Surroundings {
  conference: Conference;
  people: People;
  windows: Windows;
  /** Where the own shared screen or window is. */
  sharedPlace(): Place | undefined;
  setFullScreen(on: boolean): void;
  toast(text: string): void;
}

/** The one that the meeting's window is on. */
function ownScreen(): Place {
  // The DOM typings of Screen lack availLeft and availTop, hence the cast.
  const { availLeft: x, availTop: y, availWidth: width, availHeight: height } = screen as Screen & { availLeft: number; availTop: number };
  return { x, y, width, height };
}

/** Drawing on what is shared, by the small window with the tools. */
export function createAnnotation({ conference, people, windows, sharedPlace, setFullScreen, toast }: Surroundings) {
  const store = useConferenceStore();
  /** The window with the tools, while there is one. */
  const band = shallowRef<{ place: Place; isCreator: boolean }>();
  /** What this person may do with lines: six digits, as the media client says it. */
  let clearAnnotatePermission = '000000';
  // Neither this nor the rights are reactive: a change reaches the tools window only when band or
  // the language changes next.
  let penColor = RED;

  function failed(what: string, code: number | string): void {
    logger.error(what, code);
    toast(i18n.t('CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));
  }

  // By userId alone the host is recognised on any of their devices, with deviceId too only on the
  // one that holds the role.
  const isHost = (key: 'userId' | 'deviceId') =>
    people.localUserMediaInfo?.[key] === store.inConferenceInfo?.[key === 'userId' ? 'chairmanId' : 'chairmanDeviceId'];

  function annotationPermissionModel({ ownerPermission, chairmanPermission, otherPermission }: AnnotatePermission): void {
    const others = isHost('userId') && isHost('deviceId') ? chairmanPermission : otherPermission;
    // Sharing comes before hosting: a host who shares gets the owner's rights.
    const rights = people.localUserMediaInfo?.shareState ? ownerPermission : others;
    // The padding keeps the digits in place: 1 would otherwise be a single digit, and looking at
    // index 5 would find nothing.
    clearAnnotatePermission = rights.toString(2).padStart(6, '0');
  }

  const look = (isCreator: boolean): ShareBand => ({
    clearSelf: i18n.t('CONFERENCE_MODULE.CONF_BAND_CLEAR_SELF'),
    clearOther: i18n.t('CONFERENCE_MODULE.CONF_BAND_CLEAR_OTHER'),
    clearAll: i18n.t('CONFERENCE_MODULE.CONF_BAND_CLEAR_ALL'),
    clearTitle: i18n.t('CONFERENCE_MODULE.CONF_BAND_CLEAR'),
    eraseerTitle: i18n.t('CONFERENCE_MODULE.CONF_BAND_ERASEER'),
    brushTitle: i18n.t('CONFERENCE_MODULE.CONF_BAND_BRUSH'),
    colorTitle: i18n.t('CONFERENCE_MODULE.CONF_BAND_COLOR'),
    closeTitle: i18n.t('CONFERENCE_MODULE.CONF_BAND_CLOSE'),
    mouseTitle: i18n.t('CONFERENCE_MODULE.CONF_BAND_MOUSE_TITLE'),
    colour: penColor,
    annotaionPermission: clearAnnotatePermission,
    closeRight: isCreator ? 1 : 0,
    mirror: i18n.isMirrorLanguage(),
  });

  // Rights and colour must be set before this, because the watcher below runs within the
  // assignment and reads both.
  function openBand(isCreator: boolean): void {
    // The own share may have ended while the client was answering; the tools then go to this
    // window's screen.
    const place = (isCreator && sharedPlace()) || ownScreen();
    band.value = { place: bandOn(place, BAND, i18n.isMirrorLanguage()), isCreator };
  }
  // Its texts follow the language.
  watch(
    () => band.value && look(band.value.isCreator),
    (shown) => (shown ? windows.show('band', band.value!.place, shown) : windows.hide('band')),
    { flush: 'sync' },
  );

  /** Who shares lets everybody draw. */
  function startShareAnnotationUI(): void {
    const shareScreenId = sharedPlace();
    // Without an own share there is nothing to draw on, and an open band means that drawing is
    // under way.
    if (!shareScreenId || band.value) return;
    conference.startShareAnnotation({ allCanAnnotate: 1, annotateUserIds: [], shareScreenId }, ({ code, result }) => {
      // The band stays unset here, so isAnnotaion remains false and the person can try again.
      if (!result) return failed('nobody can draw:', code);
      annotationPermissionModel(result.annotatePermission);
      penColor = RED;
      openBand(true);
      conference.drawAnnotation(penColor);
      conference.setNicknameTip(...NAME_TIP);
    });
  }

  function endShareAnnotationUI(): void {
    // The tools stay until the client agrees, so a failed end can be repeated.
    conference.endShareAnnotation({}, ({ code }) => {
      if (code) failed('the drawing goes on:', code);
      else band.value = undefined;
    });
  }

  /** Somebody else lets this person draw. */
  function started({ annotatePermission }: AnnotationDoc): void {
    const { permissionSettings } = annotatePermission;
    windows.bringBack();
    setFullScreen(true);
    annotationPermissionModel(annotatePermission);
    const userId = people.localUserMediaInfo?.userId ?? '';
    // A host counts in mode 0 only on the hosting device, in mode 2 on any. A mode that isn't
    // listed gives undefined and lets nobody draw.
    const isMeant = {
      0: isHost('userId') && isHost('deviceId'),
      1: true,
      2: isHost('userId') || permissionSettings.annotateUserIds.includes(userId),
    }[permissionSettings.allCanAnnotate];
    // Who may not draw still gets the full screen, but neither tools nor pen.
    if (!isMeant) return;
    if (!band.value) openBand(false);
    // The pen keeps its last colour here, while an own share starts with red again.
    conference.drawAnnotation(penColor);
  }

  function addAnnotationUI({ flag, storageColor }: BandBrushMessage): void {
    const { userId = '', deviceId = '' } = people.localUserMediaInfo ?? {};
    // A flag other than 0 means the pen, and its colour is remembered for the next start.
    // Otherwise it is the eraser, which does nothing without a right to erase.
    if (flag) conference.drawAnnotation((penColor = storageColor || RED));
    else if (clearAnnotatePermission.at(ERASE_ALL) === '1') conference.clearAnnotation('', '');
    else if (clearAnnotatePermission.at(ERASE_OWN) === '1') conference.clearAnnotation(userId, deviceId);
  }

  return reactive({
    isAnnotaion: computed(() => band.value?.isCreator === true),
    startShareAnnotationUI,
    endShareAnnotationUI,

    /** What the person does in the band. */
    heed(type: string, data: unknown): void {
      if (type === 'brush') addAnnotationUI(data as BandBrushMessage);
      else if (type === 'mouse') conference.setMouseTransparent({});
      else if (type === 'band') endShareAnnotationUI();
      else if (type === 'clear') {
        const message = data as BandBrushMessage;
        // Once the lines are gone, the same message puts pen or eraser back in the person's hand.
        conference.clearAnnotations({ clearType: message.clearFlag ?? 0 }, ({ code }) => {
          if (code) failed('the lines stay:', code);
          else addAnnotationUI(message);
        });
      }
    },

    follow(): void {
      conference.onStartShareAnnotation(({ result }) => started(result.annotationDoc));
      conference.onAnnotationStarted(started);
      conference.onEndShareAnnotation(() => {
        band.value = undefined;
        setFullScreen(false);
      });
    },
  });
}
