import { RtcProvider } from '../../../common/classroomEnums';
import type { BeautyOptions, ShareRequest } from '@/platform/media/renderer/liveCast';
import type { Area } from '@/platform/media/common/screenDrawing';
import type { VideoProfile } from '@/platform/media/renderer/types';
import type { LiveWay } from './livecastRTCUtils';

/** What the tutor shows: a screen, and how the camera's picture looks. Numbers are 0 for success. */
export function screenCalls({ ask, current }: LiveWay) {
  return {
    /** From left to right. The older provider shows the first screen alone, and no windows. */
    getShareScreenList(provider: number) {
      const screens = current()
        .getShareScreenList()
        .toSorted((a, b) => a.x - b.x);
      return provider === RtcProvider.AGORA_RTC ? screens.slice(0, 1) : screens;
    },
    getShareWindowsList: (provider: number) => (provider === RtcProvider.AGORA_RTC ? [] : current().getShareWindowsList()),
    startShare: (request: ShareRequest) =>
      ask<{ mediaUid: number }>('startShare', 'START_SHARE', (cast, done) => cast.startShare(request, done)),
    stopShare: () => ask('stopShare', 'STOP_SHARE', (cast, done) => cast.stopShare(done)),
    startShareAnnotation: (shareScreenId: Area) =>
      ask('startShareAnnotation', 'START_SHARE_ANNOTATION', (cast, done) =>
        cast.startShareAnnotation({ allCanAnnotate: 0, annotateUserIds: [], shareScreenId }, done),
      ),
    endShareAnnotation: () => ask('endShareAnnotation', 'END_SHARE_ANNOTATION', (cast, done) => cast.endShareAnnotation({}, done)),
    drawAnnotation: (colour: number) => current().drawAnnotation(colour, 4),
    clearAnnotation: () => current().clearAnnotation('', ''),
    clearAnnotations: () => ask('clearAnnotations', 'CLEAR_ANNOTATIONS', (cast, done) => cast.clearAnnotations({ clearType: 2 }, done)),
    setMouseTransparent: () =>
      ask('setMouseTransparent', 'SET_MOUSE_TRANSPARENT', (cast, done) => cast.setMouseTransparent({}, done)),
    hasLoopback: () => current().hasLoopback(),
    enableLoopbackRecording: (on: boolean) => current().enableLoopbackRecording(on, null),

    setVideoProfile: (profile: VideoProfile) => current().setVideoProfile(profile),
    setBeautyEffectOption: (on: boolean, options: BeautyOptions) => current().setBeautyEffectOption(on, options),
    setBackgroundBlur: (on: boolean, radius: number) => current().setBackgroundBlur(on, radius),
    /** `address`: of a picture that this page can fetch. */
    setBackgroundReplace: (on: boolean, address: string) => current().setBackgroundReplace(on, address),
    isSupportBackgroundReplace: () =>
      new Promise<boolean>((resolve) => {
        current().isSupportBackgroundReplace(({ code, enable }) => resolve(code === 0 && enable));
      }),
  };
}
