import { reactive, ref } from 'vue';
import { configStore, client, scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { BackgroundType, VideoResolution, VideoResolutionProfile, type ValueOf } from '../../../common/classroomEnums';
import { BACKGROUNDS_PATH, FILE_HANDLER } from '../../../common/files';
import { api } from '../../server/api';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';

/** What stands behind the tutor: it is the same in the next lesson. */
interface BackgroundSettings {
  virtualType: ValueOf<typeof BackgroundType>;
  /** -2 nothing, -1 blur, else the picture's place in the list. */
  selectedIndex: number;
  /** The address from which the page gets the chosen picture. */
  localPath: string;
}

declare module '@/framework/common/stores' {
  interface ConfigValues {
    'my.classroomBackground': BackgroundSettings;
  }
}

export type Resolution = Extract<ValueOf<typeof VideoResolution>, 'standard' | 'high'>;
type Background = 'NO' | 'blur' | number;

const log = scopedLogger('TeacherShowMore', 'classroom');

const BLUR_RADIUS = 22;
const CLEAR = -2;
const BLUR = -1;
const SWITCHED: Record<Resolution, string> = {
  standard: 'KVT_Liveportal_SwitchVideoResolutionToStandard',
  high: 'KVT_Liveportal_SwitchVideoResolutionToHigh',
};

const nameOf = (address: string) => address.slice(address.lastIndexOf('/') + 1);

/** How the tutor's camera looks to the class. */
export function createPictureSettings(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  const settings = configStore();
  const files = client.getService(FILE_HANDLER);
  const isBeauty = ref(false);
  const beautyOptions = { lighteningContrastLevel: 1, rednessLevel: 0.1, lighteningLevel: 0.25, smoothnessLevel: 0.25 };
  const resolution = ref<Resolution>('standard');
  const isSupportBackground = ref(false);
  const backgroundImages = ref<string[]>([]);
  const background = ref<Background>('NO');
  let fetched: Promise<unknown> = Promise.resolve();

  /** Without a choice the one that stands is applied, and nothing said. */
  function switchResolution(choice?: Resolution): void {
    if (choice) resolution.value = choice;
    const profile = VideoResolutionProfile[resolution.value];
    const isDone = live.setVideoProfile(profile) === 0;
    if (!isDone) toast(i18n.t('KVT_Liveportal_SwitchVideoResolutionFailToast'), 'error');
    else if (choice) toast(i18n.t(SWITCHED[choice]));
    classroomReporter.reportSwitchVideoResolution(`${profile.height}P`, store.roomId ?? '');
  }

  /** Pictures come by the controller, which tells when all are there. */
  function fetchPictures(addresses: string[]): Promise<void> {
    return new Promise((resolve) => {
      files.onDownloaded((_outcome, windowId) => {
        if (windowId === runtime.windowId) resolve();
      });
      files.downLoadFileList(addresses, runtime.windowId);
    });
  }

  async function apply(choice: Background): Promise<[code: number, kept: BackgroundSettings]> {
    if (choice === 'NO') {
      const codes = [await live.setBackgroundBlur(false, 0), await live.setBackgroundReplace(false, '')];
      return [codes.find(Boolean) ?? 0, { virtualType: BackgroundType.CLEAR, selectedIndex: CLEAR, localPath: '' }];
    }
    if (choice === 'blur') {
      const code = await live.setBackgroundBlur(true, BLUR_RADIUS);
      classroomReporter.reportSetBackground({ type: 1, error: code });
      return [code, { virtualType: BackgroundType.BLUR, selectedIndex: BLUR, localPath: '' }];
    }
    await fetched;
    const localPath = BACKGROUNDS_PATH + nameOf(backgroundImages.value[choice]!);
    const code = await live.setBackgroundReplace(true, localPath);
    classroomReporter.reportSetBackground({ type: 2, error: code });
    return [code, { virtualType: BackgroundType.REPLACE, selectedIndex: choice, localPath }];
  }

  return reactive({
    isBeauty,
    resolution,
    isSupportBackground,
    backgroundImages,
    background,
    switchResolution,

    /** Comes as soon as the tutor is in the room, before the camera can go on: nobody may see what is to be hidden. */
    async init(): Promise<void> {
      const saved = settings.getItem('my.classroomBackground');
      const isHidden = saved !== undefined && saved.virtualType !== BackgroundType.CLEAR;
      // Before anything else. A picture may take its time, or be missing.
      const blurred = isHidden && live.setBackgroundBlur(true, BLUR_RADIUS);
      switchResolution();
      const { beautySwitch = true, beautyLevel = 0.25 } = settings.getItem('my.beautyParams') ?? {};
      isBeauty.value = beautySwitch;
      Object.assign(beautyOptions, beautySwitch && { lighteningLevel: beautyLevel, smoothnessLevel: beautyLevel });
      if (beautySwitch) void live.setBeautyEffectOption(true, beautyOptions);
      isSupportBackground.value = await live.isSupportBackgroundReplace();
      if (!isSupportBackground.value || !isHidden) return;
      const isPicture = saved.virtualType === BackgroundType.REPLACE;
      background.value = isPicture ? saved.selectedIndex : 'blur';
      const code = await (isPicture ? live.setBackgroundReplace(true, saved.localPath) : blurred);
      log.info('the background of the last lesson:', saved.virtualType, code);
    },

    async toggleBeauty(): Promise<void> {
      const code = await live.setBeautyEffectOption(!isBeauty.value, beautyOptions);
      if (code === 0) {
        isBeauty.value = !isBeauty.value;
        toast(i18n.t(isBeauty.value ? 'KVT_Liveportal_EnableBeautyToast' : 'KVT_Liveportal_DisableBeautyToast'));
      } else {
        toast(i18n.t('KVT_Liveportal_OperateBeautyFailToast'), 'error');
      }
      classroomReporter.reportSwitchBeauty({ status: isBeauty.value ? 1 : 2, result: code === 0 ? 1 : 2 });
    },

    /** Reads what the service offers. False: it can't be had, and the tutor knows. */
    async readBackgrounds(): Promise<boolean> {
      try {
        const { images } = await api.getBackgroundImages();
        backgroundImages.value = images;
        fetched = fetchPictures(images);
        return true;
      } catch (error) {
        log.error('There are no backgrounds:', error);
        toast(i18n.t('KVT_Liveportal_Connected_Failed'), 'error');
        return false;
      }
    },

    async chooseBackground(choice: Background): Promise<void> {
      background.value = choice;
      const [code, kept] = await apply(choice);
      // Another one may have been chosen meanwhile.
      if (background.value !== choice) return;
      if (code === 0) settings.setItem('my.classroomBackground', kept, true);
      else toast(i18n.t('KVT_Liveportal_BackgroundFailToast'), 'error');
    },
  });
}

export type PictureSettings = ReturnType<typeof createPictureSettings>;
