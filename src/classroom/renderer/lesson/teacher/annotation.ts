/*
 * Lets the tutor draw on a shared screen and keeps the tool window in step. The follow method sets
 * the place where drawing is possible, toggle starts or ends it there, and heed passes on what is
 * clicked in the band. The window itself is shown and hidden by one watch on isAnnotaion, so the
 * other methods just change that flag.
 */
import { computed, reactive, ref, watch } from 'vue';
import { bandOn, SHARE, type BandBrushMessage, type Place, type ShareBand } from '@/common/offers/share';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { SCREEN_DRAWING } from '@/platform/media/common/screenDrawing';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';

const log = scopedLogger('ShareBand', 'classroom');

const BAND = { width: 40, height: 249 };
const FIRST_COLOUR = 0xe73e3e;

/** The tutor's pen on the shared screen, whose picture takes the lines to the class, and the small window with its tools. */
export function createAnnotation(live: LivecastRTCUtils) {
  const isAnnotaion = ref(false);
  /** Where can be drawn: on a whole screen, if this system has the means. */
  const screen = ref<Place>();
  const look = computed(
    (): ShareBand => ({
      brushTitle: i18n.t('KVT_Liveportal_Band_Pencil'),
      colorTitle: i18n.t('KVT_Liveportal_Band_Color'),
      mouseTitle: i18n.t('KVT_Liveportal_Band_Mouse'),
      eraseerTitle: i18n.t('KVT_Liveportal_Band_Eraser'),
      clearTitle: i18n.t('KVT_Liveportal_Band_Clear'),
      closeTitle: i18n.t('OV_Window_Close'),
      colour: FIRST_COLOUR,
      annotaionPermission: '111111',
      closeRight: 1,
      mirror: i18n.isMirrorLanguage(),
    }),
  );
  // Also runs when the look changes, so a band that is open is sent again with its new texts.
  watch([isAnnotaion, look], ([isOn]) => {
    const place = screen.value;
    if (!isOn || !place) return runtime.send(SHARE.HIDE, 'band');
    // Centres the band: on a screen 1080 high, (1080 - 249) / 2 = 415.5 becomes 416.
    const top = Math.ceil((place.height - BAND.height) / 2);
    runtime.send(SHARE.SHOW, 'band', bandOn(place, { ...BAND, top }, look.value.mirror), look.value);
  });

  async function startShareAnnotationUI(): Promise<void> {
    const place = screen.value;
    if (!place || isAnnotaion.value) return;
    // The place is remembered over this wait; if follow has cleared or replaced it by then, the
    // drawing just started is ended again and the flag stays false.
    const { code } = await live.startShareAnnotation(place);
    if (code !== 0) return log.error('[startShareAnnotationUI] failed to share annotation', code);
    // The sharing may have ended meanwhile.
    if (screen.value !== place) return void live.endShareAnnotation();
    isAnnotaion.value = true;
    live.drawAnnotation(FIRST_COLOUR);
    toast(i18n.t('KVT_Liveportal_Band_Open'));
  }

  async function endShareAnnotationUI(): Promise<void> {
    if (!isAnnotaion.value) return;
    // Set before the wait, so a second call meanwhile returns at once and the band hides without
    // waiting for the service.
    isAnnotaion.value = false;
    toast(i18n.t('KVT_Liveportal_Band_Close'));
    await live.endShareAnnotation();
  }

  const addAnnotationUI = ({ flag, storageColor }: BandBrushMessage) =>
    flag ? live.drawAnnotation(storageColor || FIRST_COLOUR) : live.clearAnnotation();

  return reactive({
    isAnnotaion,
    screen,

    async follow(place?: Place): Promise<void> {
      // Cleared first, so nothing new can be started while the old drawing ends and the system is
      // asked.
      screen.value = undefined;
      await endShareAnnotationUI();
      if (place && (await runtime.ask(SCREEN_DRAWING.CHECK))) screen.value = place;
    },

    toggle: () => (isAnnotaion.value ? endShareAnnotationUI() : startShareAnnotationUI()),

    /** What the tutor does in the band. */
    async heed(type: string, data: unknown): Promise<void> {
      if (type === 'band') await endShareAnnotationUI();
      else if (type === 'mouse') await live.setMouseTransparent();
      else if (type === 'brush') addAnnotationUI(data as BandBrushMessage);
      else if (type === 'clear') {
        // After the wipe, the pen or the eraser is set again as the message says.
        await live.clearAnnotations();
        addAnnotationUI(data as BandBrushMessage);
      }
    },
  });
}
