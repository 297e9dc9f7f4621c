import type { Page } from 'puppeteer-core';
import { CONFERENCE_MAIN_EVENTS } from '@/conference/common/messages';
import type { ConferenceInfo } from '@/platform/media/common/meetings';
import { testClient } from '../../service/testing';
import type { Client } from './client';
import { MeetingPerson } from './meetingPerson';
import { send } from './messages';

/** Route of the meeting's window. */
export const ROOM = '/conference/conferenceRoom';

/** Opens the meeting's window as the dialog before it does, for the person with this account. */
export type OpenRoom = (client: Client, account: string, devices?: { mic?: 0 | 1; camera?: 0 | 1 }) => Promise<Page>;

/** A meeting of the first of these people, to which the others are invited; `meeting` as the first one knows it. */
export async function newMeeting(service: string, host: string, ...guests: string[]): Promise<OpenRoom & { meeting: ConferenceInfo }> {
  const api = testClient(service);
  const people = new Map(
    await Promise.all(
      [host, ...guests].map(async (account) => [account, new MeetingPerson(service, await api.signIn(account))] as const),
    ),
  );
  const invited = guests.map((account) => people.get(account)!.userId);
  const meeting = await people.get(host)!.create({ invited });
  const { conferenceId } = meeting;
  const open: OpenRoom = async (client, account, { mic = 1, camera = 1 } = {}) => {
    const person = people.get(account)!;
    const { userId } = person;
    const { result } = await person.ask('queryConferenceInfo', { userId, conferenceId });
    const data = { localMicStatus: mic, localCameraStatus: camera, confDetail: result!.conferenceInfo, userInfo: { userId } };
    await send(client.main, CONFERENCE_MAIN_EVENTS.OPEN, JSON.stringify(data));
    const page = await client.window(ROOM);
    await page.waitForSelector('.conf-room');
    return page;
  };
  return Object.assign(open, { meeting });
}
