import { expect, it, vi } from 'vitest';
import { CONFERENCE_MAIN_EVENTS } from '@/conference/common/messages';
import { testClient } from '../service/testing';
import type { Client } from './support/client';
import { MeetingPerson } from './support/meetingPerson';
import { send } from './support/messages';
import { enter, isIn } from './support/signIn';
import { World } from './support/world';

const world = new World();
const ROOM = '/conference/conferenceRoom';

async function openMeetings(): Promise<Client> {
  const lena = await world.start();
  await enter(lena, 'lena');
  await isIn(lena, 'Lena Brook');
  await lena.click('button', 'Meetings');
  return lena;
}

async function leave(client: Client): Promise<void> {
  await send(client.main, CONFERENCE_MAIN_EVENTS.CLOSE, { closeType: 'directly', value: '' });
  await vi.waitFor(() => expect(client.browser.targets().some((each) => each.url().includes(ROOM))).toBe(false), 10_000);
}

it('a new meeting begins at once, shows in the list, and is the only one at a time', async () => {
  const lena = await openMeetings();
  await lena.click('button', 'Start meeting');
  await (await lena.see('textbox', 'Topic')).type('Tea');
  await lena.click('button', 'JOIN');
  await lena.window(ROOM);
  await lena.main.waitForSelector('text/Schedule meeting(1)');
  await lena.main.waitForSelector('li ::-p-text(Tea)');

  await lena.click('button', 'Start meeting');
  await lena.main.waitForSelector("text/You're already in a meeting");
  await leave(lena);
  await lena.click('button', 'Start meeting');
  await lena.see('textbox', 'Topic');
});

it('a meeting is found by its ID and PIN', async () => {
  const omar = new MeetingPerson(world.service.address, await testClient(world.service.address).signIn('omar'));
  const { conferenceId, conferenceSettings } = await omar.create({ joinType: '1' });
  const lena = await openMeetings();
  await lena.click('button', 'Join');
  const id = await lena.see('textbox', 'Please enter the Meeting ID');
  await id.type('404');
  await lena.click('button', 'JOIN');
  await lena.main.waitForSelector("text/The meeting doesn't exist or you don't have access permission.");

  await id.click({ count: 3 });
  await id.type(conferenceId);
  await lena.click('button', 'JOIN');
  const pin = await lena.see('textbox', 'Enter meeting PIN');
  await pin.type('1');
  await lena.click('button', 'JOIN');
  await lena.main.waitForSelector('text/Meeting ID or password incorrect');
  await pin.click({ count: 3 });
  await pin.type(conferenceSettings.participantCode);
  await lena.click('button', 'JOIN');
  await lena.window(ROOM);
});
