import { computed, reactive, ref } from 'vue';
import { isPlainName } from '@/common/plainName';
import { isSafeAddress } from '@/common/safeAddress';
import type { ConfigValues, Storage } from '@/framework/common/stores';
import { client, configStore, scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { Conference, EFFECT, type ConfProfile } from '@/platform/media/renderer/conference';
import type { Conference as ConferenceObject } from '@/platform/media/renderer/conference/types';
import { toast } from '@/ui/toast';
import { backgroundAddress, BACKGROUNDS } from '../../common/backgrounds';
import { askProfile } from '../confConfig';

/** What stands behind the person: the room, the room out of focus, or a picture. */
interface BackgroundChoice {
  type: 'NO' | 'blur' | 'replace';
  /** The latest radius. */
  blur: number;
  /** Names of the pictures that were offered last. */
  backgroundList: string[];
  /** The chosen picture's name. */
  backgroundAim: string;
}

declare module '@/framework/common/stores' {
  interface ConfigValues {
    'my.videoBackground': BackgroundChoice;
  }
}

type Offer = ConfProfile['extension']['conferenceVideo']['backGround'];

interface Surroundings {
  conference: Pick<ConferenceObject, 'setBackgroundBlur' | 'setBackgroundReplace' | 'setBeautyEffectOption' | 'getBackgroundImages'>;
  settings: Storage<ConfigValues>;
  /** Keeps these pictures on this computer, those that are there already only `anew`. */
  fetchPictures(addresses: string[], anew: boolean): Promise<unknown>;
  getProcessor(): Promise<string>;
  /** What the meeting server offers, and to whom. */
  getOffer(): Promise<Offer>;
  toast(text: string): void;
}

const logger = scopedLogger('effects', 'conference');

const BEAUTY = { lighteningContrastLevel: 1, lighteningLevel: 0.1, smoothnessLevel: 0.5, rednessLevel: 0.1 };
const RADIUS = 22;

const nameOf = (address: string) => address.slice(address.lastIndexOf('/') + 1);

/** "NO", "blur", or a picture's place in the list. */
export type BackgroundPlace = 'NO' | 'blur' | number;

/** What others see of the own camera besides the person. Every meeting begins as the one before has ended. */
export function createEffects({ conference, settings, fetchPictures, getProcessor, getOffer, toast }: Surroundings) {
  const beautySwitch = ref(settings.getItem('my.beautyParams')?.beautySwitch ?? true);
  const isAllowed = ref(false);
  const isShowBackgroundBlurWin = ref(false);
  const backgroundBlurImages = ref<{ url: string }[]>([]);
  const backgroundBlurParms = ref<BackgroundChoice>({
    ...{ type: 'NO', blur: 0, backgroundList: [], backgroundAim: 'NO' },
    ...settings.getItem('my.videoBackground'),
  });
  /** The highlighted choice. */
  const backgroundBlurType = ref<BackgroundPlace>('NO');
  let blurRadius = RADIUS;
  let offer: Offer;
  let fetching: Promise<unknown> = Promise.resolve();
  let choosing = Promise.resolve();

  function keep(change: Partial<BackgroundChoice>): void {
    backgroundBlurParms.value = { ...backgroundBlurParms.value, ...change };
    settings.setItem('my.videoBackground', backgroundBlurParms.value, true);
  }

  function highlight(): void {
    const { type, backgroundList, backgroundAim } = backgroundBlurParms.value;
    backgroundBlurType.value = type === 'replace' ? backgroundList.indexOf(backgroundAim) : type;
  }

  function loadImages(given: readonly { url: string }[], anew: boolean): void {
    backgroundBlurImages.value = given.filter(({ url }) => isSafeAddress(url) && isPlainName(nameOf(url)));
    const addresses = backgroundBlurImages.value.map(({ url }) => url);
    backgroundBlurParms.value.backgroundList = addresses.map(nameOf);
    highlight();
    fetching = fetchPictures(addresses, anew).catch((error) => logger.error('the pictures are not there:', error));
  }

  /** `anew`: a picture is missing. */
  function showBackgroundBlurWin(anew = false): void {
    isShowBackgroundBlurWin.value = true;
    highlight();
    if (!offer) return;
    conference.getBackgroundImages(offer.resUrl + offer.metaFile, ({ code, result }) => {
      if (code) logger.error('no list of pictures:', code);
      if (result?.backImage?.backGround) loadImages(result.backImage.backGround, anew);
      blurRadius = Number(result?.blur?.radius) || blurRadius;
    });
  }

  /** Answers how it went, and what is to be kept then. */
  async function change(choice: BackgroundPlace): Promise<[code: number, kept: Partial<BackgroundChoice>]> {
    const { type, backgroundList } = backgroundBlurParms.value;
    if (choice === 'NO') {
      if (type === 'NO') return [EFFECT.DONE, {}];
      // A missing picture has left the room blurred.
      const code = (await conference.setBackgroundBlur(false, 0)) || (await conference.setBackgroundReplace(false, ''));
      return [code, { type: 'NO' }];
    }
    if (choice === 'blur') return [await conference.setBackgroundBlur(true, blurRadius), { type: 'blur', blur: blurRadius }];
    const backgroundAim = backgroundList[choice]!;
    await fetching;
    return [await conference.setBackgroundReplace(true, backgroundAddress(backgroundAim)), { type: 'replace', backgroundAim }];
  }

  async function apply(choice: BackgroundPlace): Promise<void> {
    const [code, kept] = await change(choice);
    if (code === EFFECT.DONE) return keep(kept);
    logger.error('the background stays as it was:', choice, code);
    toast(i18n.t('CONFERENCE_MODULE.CONF_BACKGROUND_FAILED'));
    if (choice === backgroundBlurType.value) highlight();
    if (code === EFFECT.NO_PICTURE) showBackgroundBlurWin(true);
  }

  async function setBeautyEffect(on: boolean): Promise<void> {
    const code = await conference.setBeautyEffectOption(on, BEAUTY);
    if (code !== EFFECT.DONE) {
      logger.error('the beauty effect stays:', code);
      return toast(i18n.t('OV_BeautySettingFailed'));
    }
    beautySwitch.value = on;
    // The level is set elsewhere, perhaps during the meeting.
    const { beautyLevel = 0.25 } = settings.getItem('my.beautyParams') ?? {};
    settings.setItem('my.beautyParams', { beautySwitch: on, beautyLevel }, true);
  }

  return reactive({
    beautySwitch,
    backgroundBlurImages,
    backgroundBlurType,
    isShowBackgroundBlurWin,
    /** Who has an effect can always end it. */
    isSupportBackgroundBlur: computed(() => isAllowed.value || backgroundBlurParms.value.type !== 'NO'),
    setBeautyEffect,
    showBackgroundBlurWin,

    /** Comes before the camera goes on, so that nobody ever sees what is to be hidden. */
    async initBackgroundBlur(userId: string): Promise<void> {
      const { type, blur, backgroundAim } = backgroundBlurParms.value;
      if (beautySwitch.value) void conference.setBeautyEffectOption(true, BEAUTY);
      // A picture may take its time, or be missing.
      if (type !== 'NO') void conference.setBackgroundBlur(true, blur || RADIUS);
      if (type === 'replace') void conference.setBackgroundReplace(true, backgroundAddress(backgroundAim));
      const [processor, offered] = await Promise.all([getProcessor(), getOffer()]);
      logger.info('processor', processor);
      offer = offered;
      const isFast = offer?.cpuLimit?.some((limit) => limit === 'all' || processor.includes(limit));
      isAllowed.value = Boolean(isFast && offer?.userIdLimit?.some((end) => userId.endsWith(String(end))));
    },

    /** One after the other; what has been chosen otherwise meanwhile is left out. */
    chooseBackgroundBlur(choice: BackgroundPlace): Promise<void> {
      backgroundBlurType.value = choice;
      const chosen = choosing.then(() => (choice === backgroundBlurType.value ? apply(choice) : undefined));
      choosing = chosen.catch(() => undefined);
      return chosen;
    },
  });
}

export type Effects = ReturnType<typeof createEffects>;

/** For the meeting of this window. */
export function openEffects(): Effects {
  const backgrounds = client.getService(BACKGROUNDS);
  return createEffects({
    conference: Conference,
    settings: configStore(),
    fetchPictures: (...request) => backgrounds.fetch(...request),
    getProcessor: async () => (await backgrounds.getProcessor())[0],
    getOffer: async () => (await askProfile())?.extension.conferenceVideo.backGround,
    toast: (text) => toast(text, 'error'),
  });
}
