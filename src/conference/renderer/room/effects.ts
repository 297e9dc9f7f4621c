import { computed, reactive, ref } from 'vue';
import { isPlainName } from '@/common/plainName';
import { isSafeAddress } from '@/common/safeAddress';
import type { ConfigValues, Storage } from '@/framework/common/stores';
import { client, configStore, scopedLogger } from '@/framework/renderer';
import { Conference, EFFECT, type ConfProfile } from '@/platform/media/renderer/conference';
import type { Conference as ConferenceObject } from '@/platform/media/renderer/conference/types';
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
}

const logger = scopedLogger('effects', 'conference');

const BEAUTY = { lighteningContrastLevel: 1, lighteningLevel: 0.1, smoothnessLevel: 0.5, rednessLevel: 0.1 };
const RADIUS = 22;

const nameOf = (address: string) => address.slice(address.lastIndexOf('/') + 1);

/** "NO", "blur", or a picture's place in the list. */
export type BackgroundPlace = 'NO' | 'blur' | number;

/** What others see of the own camera besides the person. Every meeting begins as the one before has ended. */
export function createEffects({ conference, settings, fetchPictures, getProcessor, getOffer }: Surroundings) {
  const { beautySwitch: wasBeautiful = true, beautyLevel = 0.25 } = settings.getItem('my.beautyParams') ?? {};
  const beautySwitch = ref(wasBeautiful);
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

  async function apply(choice: BackgroundPlace): Promise<void> {
    const { type, backgroundList } = backgroundBlurParms.value;
    if (choice === 'NO') {
      if (type === 'NO') return;
      // A missing picture has left the room blurred.
      const code = (await conference.setBackgroundBlur(false, 0)) || (await conference.setBackgroundReplace(false, ''));
      if (code === EFFECT.DONE) keep({ type: 'NO' });
      else logger.error('the background stays:', code);
    } else if (choice === 'blur') {
      const code = await conference.setBackgroundBlur(true, blurRadius);
      if (code === EFFECT.DONE) keep({ type: 'blur', blur: blurRadius });
      else logger.error('the background is not blurred:', code);
    } else {
      const backgroundAim = backgroundList[choice]!;
      await fetching;
      const code = await conference.setBackgroundReplace(true, backgroundAddress(backgroundAim));
      if (code === EFFECT.DONE) keep({ type: 'replace', backgroundAim });
      else logger.error('the background is not replaced:', code);
      if (code === EFFECT.NO_PICTURE) showBackgroundBlurWin(true);
    }
  }

  async function setBeautyEffect(on: boolean): Promise<void> {
    const code = await conference.setBeautyEffectOption(on, BEAUTY);
    if (code !== EFFECT.DONE) return logger.error('the beauty effect stays:', code);
    beautySwitch.value = on;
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
  });
}
