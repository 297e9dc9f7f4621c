import { LIVE_STREAM, type BusinessStates, type LiveJoinResult } from '@/platform/media/common/lives';
import { shareUidOf } from '@/platform/media/common/stage';
import { flag, list, text, WrongRequest } from '../checks';
import { asTutor, DONE, type Handlers } from './handling';
import type { Guest } from './joining';
import type { Lives } from './lives';
import { messageHandlers } from './messages';
import { peopleHandlers } from './people';
import { stageHandlers } from './stage';

const LONGEST_STATE = 1000;

function describeStreams({ streams }: Lives, { room, place, server }: Guest) {
  const cdnLiveInfos = room.live ? streams.describe(room.live.liveId, server, place) : [];
  return { cdnLive: { cdnLiveInfos } };
}

export function describeRoom(lives: Lives, guest: Guest): LiveJoinResult & { mediaUid: number } {
  const { room, place } = guest;
  return {
    mediaUid: place.uid,
    businessStates: room.states,
    ...describeStreams(lives, guest),
    chatRoom: { chatRoomId: room.id },
    ...(room.live && { live: room.live }),
    ...(place.isTutor && { rtc: { mediaUid: place.uid } }),
  };
}

/** What those who are in a lesson ask. Only its tutor changes the lesson for the others. */
export function requestHandlers(lives: Lives): Handlers {
  const announce = (name: 'onStartCdnLiveNotify' | 'onStopCdnLiveNotify') =>
    asTutor<{ streamIds?: number[] }>(({ room }, { streamIds }) => room.tell([name, { streamIds: streamsIn(streamIds) }]));

  return {
    ...peopleHandlers,
    ...messageHandlers,
    ...stageHandlers,
    leaveLiveRoom({ room, place }) {
      room.remove(place);
      return DONE;
    },
    pauseLiveCast: asTutor(({ room }) => room.pause(true)),
    resumeLiveCast: asTutor(({ room }) => room.pause(false)),
    stopLiveCast: asTutor<{ endsRoom?: boolean }>(({ room, place }, { endsRoom }) => {
      if (endsRoom) lives.end(room, undefined, place);
      else room.remove(place);
    }),
    share: asTutor<{ shareState?: unknown }>(({ room, place }, { shareState }) => room.share(place, flag(shareState) === 1)),
    queryLive: ({ room: { sharer, states } }) => ({
      ...DONE,
      result: { businessStates: states, ...(sharer && { desktopShare: { desktopShares: [{ mediaUid: shareUidOf(sharer.uid) }] } }) },
    }),
    queryCDNLive: (guest) => ({ ...DONE, result: describeStreams(lives, guest) }),
    businessStatesChanged: asTutor(({ room, place }, states) => room.changeStates(statesIn(states), place)),
    updateCdnLive: asTutor<{ streamId?: number; stopStream?: boolean }>(({ room }, { streamId, stopStream }) => {
      const [stream] = streamsIn([streamId]);
      if (stopStream) lives.streams.end(room.live!.liveId, stream);
    }),
    startCdnLiveCast: announce('onStartCdnLiveNotify'),
    stopCdnLiveCast: announce('onStopCdnLiveNotify'),
    media({ room, place }, { mic, camera }) {
      room.changeDevices(place, { micState: flag(mic), cameraState: flag(camera) });
      return DONE;
    },
    here: () => DONE,
  };
}

function streamsIn(streamIds: unknown): number[] {
  const known: unknown[] = Object.values(LIVE_STREAM);
  if (!list(streamIds).every((id) => known.includes(id))) throw new WrongRequest('There is no such stream');
  return streamIds as number[];
}

function statesIn({ logindevice, enableim, mutemessage, room_start_time: start, muteAllStatus }: BusinessStates): BusinessStates {
  const texts = Object.entries({ logindevice, enableim, mutemessage }).filter(([, value]) => value !== undefined);
  return {
    ...Object.fromEntries(texts.map(([name, value]) => [name, text(value, LONGEST_STATE)])),
    ...(start && { room_start_time: text(start) }),
    ...(muteAllStatus !== undefined && { muteAllStatus: flag(muteAllStatus) }),
  };
}
