/*
 * Plays the whole life of a meeting in client windows against a test service: begun at once, found
 * by ID and PIN, planned, changed, called off, and guarded by a waiting room. The tests share one
 * World and get their windows from openMeetings, which leaves them signed in on the Meetings page.
 * The room is a second page, recognised by ROOM in its address, and has to be fetched or waited
 * for by itself. People who need no window act as MeetingPerson, straight against the service.
 * Trouble comes from world.service.control or from stopService, whose result starts the service
 * again.
 */
import { expect, it, vi } from 'vitest';
import { CONFERENCE_MAIN_EVENTS } from '@/conference/common/messages';
import { transNumToArab } from '@/langs/digits';
import { testClient } from '../service/testing';
import type { Client } from './support/client';
import { openLesson } from './support/lesson';
import { MeetingPerson } from './support/meetingPerson';
import { send } from './support/messages';
import { clickOn, overwrite } from './support/clickOn';
import { enter, isIn } from './support/signIn';
import { World } from './support/world';

const world = new World();
const ROOM = '/conference/conferenceRoom';

/**
 * Account and name have to belong to the same person, because the name is looked for after the
 * account has signed in.
 */
async function openMeetings(account = 'lena', name = 'Lena Brook'): Promise<Client> {
  const client = await world.start();
  await enter(client, account);
  await isIn(client, name);
  await client.click('button', 'Meetings');
  return client;
}

/** There is nothing else to do than to join. */
async function joinFromDialog({ main }: Client): Promise<void> {
  // The key goes to whatever has the focus, so an Enter sent before the dialog has focused its
  // submit button would land elsewhere.
  await main.waitForFunction(() => document.activeElement?.matches('.join-dialog [type=submit]'));
  await main.keyboard.press('Enter');
}

/** Presses a button whose meeting is made, and the answer lost, and then presses it again. */
async function pressTwice(client: Client, button: string): Promise<void> {
  // The fault holds for one request: the first press ends in the error text, the second gets its
  // answer. Callers then look for a list of one meeting, which would count two if the repeated
  // request had made another.
  world.service.control.fault({ path: '/conference/createConference', lose: true, times: 1 });
  await client.click('button', button);
  // Without this wait the second press could come before the first has failed, and there would be
  // no repeat after an error to test.
  await client.main.waitForSelector('text/Network error. Check your network settings.');
  await client.click('button', button);
}

/**
 * Closing is only asked for here, so the browser's pages are polled until none has ROOM in its
 * address. Whoever starts the next meeting depends on that, since an open room is answered with
 * "You're already in a meeting". The ten seconds replace the much shorter default of vi.waitFor.
 */
async function leave(client: Client): Promise<void> {
  await send(client.main, CONFERENCE_MAIN_EVENTS.CLOSE, { closeType: 'directly', value: '' });
  await vi.waitFor(() => expect(client.browser.targets().some((each) => each.url().includes(ROOM))).toBe(false), 10_000);
}

it('a new meeting begins at once, shows in the list, and is the only one at a time', async () => {
  const lena = await openMeetings();
  await lena.click('button', 'Start meeting');
  await (await lena.see('textbox', 'Topic')).type('Tea');
  await pressTwice(lena, 'START');
  await lena.window(ROOM);
  await lena.main.waitForSelector('text/Scheduled meetings (1)');
  await lena.main.waitForSelector('li ::-p-text(Tea)');

  // The room is still open, so the button gives a notice here; once leave has returned, the same
  // button leads to the form with the topic.
  await lena.click('button', 'Start meeting');
  await lena.main.waitForSelector("text/You're already in a meeting");
  await leave(lena);
  await lena.click('button', 'Start meeting');
  await lena.see('textbox', 'Topic');
  // The lesson begins while the form is already open, so it is START that has to notice it, and
  // not the button that opened the form.
  await openLesson(lena, 'creator', world.service.control.classroom.nextLesson());
  await lena.click('button', 'START');
  await lena.main.waitForSelector('text/Other multimedia sessions in progress');
  // As a click on a message's notice does.
  await lena.main.evaluate(() => void (location.hash = '#/imNoMessage'));
  // With hidden set, the wait also ends when the element is no longer in the page at all.
  await lena.main.waitForSelector('.join-dialog', { hidden: true });
});

it('a meeting is found by its ID and PIN', async () => {
  const omar = new MeetingPerson(world.service.address, await testClient(world.service.address).signIn('omar'));
  // The answer holds both things that are typed below: conferenceId is the ID, and participantCode
  // in the settings is the PIN.
  const { conferenceId, conferenceSettings } = await omar.create({ joinType: '1' });
  const lena = await openMeetings();
  await lena.click('button', 'Join');
  const id = await lena.see('textbox', 'Please enter the Meeting ID');
  // Whoever has pressed "Join" goes on typing, and so does who reads that there is more to say.
  const goesOnIn = (field: typeof id) => lena.main.waitForFunction((wanted) => wanted === document.activeElement, {}, field);
  // The keys below go to the page and not to a field, so the focus has to be there first. No click
  // helps it along, which makes this wait a check as well.
  await goesOnIn(id);
  await lena.main.keyboard.type('404');
  await lena.click('button', 'JOIN');
  await lena.main.waitForSelector("text/The meeting doesn't exist or you don't have access permission.");

  // As keyboards of some languages write it.
  await overwrite(id, transNumToArab(conferenceId));
  await lena.click('button', 'JOIN');
  // The PIN is asked for once the ID has been found, so seeing this field shows that the ID was
  // understood in the other digits.
  const pin = await lena.see('textbox', 'Enter meeting PIN');
  await goesOnIn(pin);
  await lena.main.keyboard.type('1');
  await lena.click('button', 'JOIN');
  await lena.main.waitForSelector('text/Meeting ID or PIN incorrect');
  // The wrong "1" is still in the field, and plain typing would put the right PIN next to it.
  await overwrite(pin, conferenceSettings.participantCode);
  await lena.click('button', 'JOIN');
  await lena.window(ROOM);
});

it('a meeting is planned, changed and called off with everybody who is invited', async () => {
  const [lena, omar] = await Promise.all([openMeetings(), openMeetings('omar', 'Omar Fields')]);
  /** What is listed, once the page is opened anew. */
  const listed = async (client: Client, text: string) => {
    await client.click('button', 'Contacts');
    await client.click('button', 'Meetings');
    await client.main.waitForSelector(`text/${text}`);
  };
  await lena.click('button', 'Schedule');
  await (await lena.see('textbox', 'Topic')).type('Picnic');
  await lena.click('button', 'Add');
  await lena.see('dialog', 'Invite participants');
  await lena.click('checkbox', 'Omar Fields');
  // A click on a message's notice leads away, and the choice waits.
  await lena.main.evaluate(() => void (location.hash = '#/imNoMessage'));
  // The dialog has to be gone before the way back, or the one seen next could be the old one on
  // its way out.
  await lena.main.waitForSelector('.el-dialog', { hidden: true });
  await lena.click('button', 'Meetings');
  // The search for OK stays inside the dialog, because the form beneath has an OK of its own,
  // which is pressed further down.
  await clickOn(await lena.see('dialog', 'Invite participants'), 'aria/OK[role="button"]');
  // Two are Lena herself and Omar, the one she ticked before she was led away.
  await lena.main.waitForSelector('text/Participants 2');

  await pressTwice(lena, 'OK');
  await lena.main.waitForSelector('text/Scheduled meetings (1)');
  // Omar stays on the Meetings page meanwhile, and the number on his Messages button is what tells
  // him of the invitation.
  await omar.see('button', 'Messages 1');
  await listed(omar, 'Picnic');

  await lena.main.click('li ::-p-text(Picnic)');
  await lena.click('button', 'More');
  // Escape is sent to the page, so an item of the menu must have the focus before it; the menu
  // must then be gone before it is opened again.
  await lena.main.waitForSelector('[role=menuitem]:focus');
  await lena.main.keyboard.press('Escape');
  await lena.main.waitForSelector('[role=menuitem]', { hidden: true });
  await lena.click('button', 'More');
  await lena.click('menuitem', 'EDIT');
  // The field already holds the topic and typing goes on behind it, so "Picnic" becomes "Picnic by
  // the lake".
  await (await lena.see('textbox', 'Topic')).type(' by the lake');
  await lena.click('button', 'SAVE');
  await lena.see('heading', 'Picnic by the lake');
  // The short topic would also be found inside the new one, so only the longer text proves that
  // the change has reached Omar.
  await listed(omar, 'Picnic by the lake');

  await lena.click('button', 'More');
  await lena.click('menuitem', 'CANCEL MEETING');
  await lena.click('button', 'OK');
  await lena.main.waitForSelector('text/Scheduled meetings (0)');
  // Calling it off empties the list of the invited too, not just that of the host.
  await listed(omar, 'Scheduled meetings (0)');
});

it('what was typed for a meeting stays until the service takes it', async () => {
  const lena = await openMeetings();
  await lena.click('button', 'Schedule');
  const topic = await lena.see('textbox', 'Topic');
  await topic.type('Picnic');
  // Both fields are comboboxes that open a dialog, and they are told apart by their order in the
  // page: the day first, then the time.
  const [day, time] = await lena.main.$$('[role=combobox][aria-haspopup=dialog]');
  await overwrite(time!, '12:00');
  // This is no date that the form accepts, so the OK below brings up a note instead of a meeting.
  await overwrite(day!, 'tomorrow');
  await lena.click('button', 'OK');
  // Note and form each have an OK, so the button is looked for within the note.
  await clickOn(lena.main, '::-p-aria(Note[role="dialog"]) ::-p-aria(OK[role="button"])');
  await lena.main.waitForSelector('aria/Note[role="dialog"]', { hidden: true });
  // What is wrong has the focus.
  await lena.main.waitForFunction((field) => field === document.activeElement, {}, day!);
  // A day from now, written month first: on the third of May 2030 this types 5/4/2030. Together
  // with 12:00 it keeps the start out of the past.
  await overwrite(day!, new Date(Date.now() + 24 * 60 * 60_000).toLocaleDateString('en-US'));
  const startAgain = await world.stopService();
  await lena.click('button', 'OK');
  await lena.main.waitForSelector('text/Network error. Check your network settings.');
  await startAgain();
  // The handle is the one from before the failure, so the very same field has to be there still,
  // with its text.
  expect(await topic.evaluate((field) => (field as HTMLInputElement).value)).toBe('Picnic');

  // Who plans the next one while the form still glides away gets a new form.
  const opensAgain = lena.main.evaluate(async () => {
    // The page itself looks once per animation frame, because the form glides away too quickly to
    // be caught by asking from outside.
    while (!document.querySelector('.conf-drawer-place[class*="-leave-active"]')) await new Promise(requestAnimationFrame);
    document.querySelector<HTMLElement>('.meetings-actions button:last-child')!.click();
  });
  // The watcher above has been started but not awaited: it must already be looking when this click
  // makes the form leave, and awaiting it first would wait forever.
  await lena.click('button', 'OK');
  await opensAgain;
  await lena.main.waitForSelector('text/Scheduled meetings (1)');
  const next = await lena.see('textbox', 'Topic');
  // The new form must not inherit "Picnic", which the service has taken by now.
  expect(await next.evaluate((field) => (field as HTMLInputElement).value)).toBe('');
});

it('the list says when it can not be read; an old access token is renewed by itself; beside a drawer everything works', async () => {
  const lena = await openMeetings();
  await lena.click('button', 'Schedule');
  await lena.click('button', 'OK');
  await lena.main.waitForSelector('text/Scheduled meetings (1)');
  const drawerIsGone = () => lena.main.waitForSelector('.conf-drawer', { hidden: true });
  // The first form must have left, or the topic field found further down could still be the old
  // one.
  await drawerIsGone();
  const startAgain = await world.stopService();
  await lena.click('button', 'Schedule');
  const topic = await lena.see('textbox', 'Topic');
  await topic.type('Picnic');
  // Looks something up meanwhile.
  await lena.click('button', 'Messages');
  await drawerIsGone();
  await lena.click('button', 'Meetings');
  await lena.main.waitForSelector('text/Unable to load meetings.');
  // The meeting read before the service went away stays in the list next to the error text.
  expect(await lena.main.$$eval('.schedule li', (meetings) => meetings.length)).toBe(1);

  await startAgain();
  // The tokens age after the service is back, so the requests that follow meet an old token and
  // not a missing service.
  world.service.control.accounts.ageTokens('lena');
  // The text has outlived both the visit to Messages and the failed list.
  expect(await topic.evaluate((field) => (field as HTMLInputElement).value)).toBe('Picnic');
  await lena.click('button', 'Start meeting');
  await lena.click('button', 'START');
  await lena.window(ROOM);
  // "Picnic" was never sent, so the two are the meeting planned at the beginning and the one just
  // begun.
  await lena.main.waitForSelector('text/Scheduled meetings (2)');
});

it('a guest waits until the host lets her in; one who is denied reads so, and stays outside', async () => {
  const omar = new MeetingPerson(world.service.address, await testClient(world.service.address).signIn('omar'));
  const [lena, mei] = await Promise.all([openMeetings(), openMeetings('mei', 'Mei Rivers')]);
  await lena.click('button', 'Schedule');
  await clickOn(lena.main, 'text/Allow sharing');
  await lena.click('button', 'OK');
  // Some people press everything twice.
  await (await lena.see('button', 'JOIN')).click({ count: 2 });
  await joinFromDialog(lena);
  // Lena now has two pages. Calls that get hers as their last argument act in the room, the others
  // in her main window.
  const hers = await lena.window(ROOM);
  await lena.see('button', 'INVITE PARTICIPANTS', hers);
  // The ID and the PIN are asked from the service in Lena's name. She has made one meeting, so a
  // page of one is enough.
  const [meeting] = (
    await new MeetingPerson(world.service.address, await testClient(world.service.address).signIn('lena')).ask('getConferenceList', {
      userId: '',
      pageSize: 1,
      endTimeFrom: 0,
      onlyCreated: true,
      conferenceStates: [1],
    })
  ).result!.conferenceList;
  const { conferenceId, conferenceSettings } = meeting!;

  await mei.click('button', 'Join');
  // In groups, as people tell it.
  await (await mei.see('textbox', 'Please enter the Meeting ID')).type(conferenceId.replaceAll(/(?<=^(.{3})+)/g, ' '));
  // The ID has been typed with a space behind each third character: 123456789 goes in as "123 456
  // 789 ". It has to find the meeting all the same.
  await mei.click('button', 'JOIN');
  await (await mei.see('textbox', 'Enter meeting PIN')).type(conferenceSettings.participantCode);
  await mei.click('button', 'JOIN');
  // The guest's window opens before she is let in, and shows the waiting room first.
  const outside = await mei.window(ROOM);
  await outside.waitForSelector('text/Please wait. The host still needs to confirm your request.');
  await clickOn(outside, '::-p-aria(Waiting room[role="dialog"]) ::-p-aria(LEAVE[role="button"])');
  // This question is left unanswered on purpose: Lena accepts while it is open, and it has to
  // vanish by itself once the guest is in.
  await outside.waitForSelector('text/Are you sure you want to leave the waiting room?');
  await clickOn(hers, 'text/Waiting (1)');
  await lena.click('button', 'ACCEPT', hers);
  await outside.waitForSelector('text/Are you sure you want to leave the waiting room?', { hidden: true });
  await mei.see('complementary', 'Participants', outside);
  await outside.waitForSelector('text/Lena Brook');

  // Omar has no window, so what he is told can be read only from the events that he collects.
  await omar.join(meeting!, { code: conferenceSettings.participantCode });
  await lena.click('button', 'DENY', hers);
  await lena.click('button', 'OK', hers);
  // Other events may come before the answer, so only the last one is compared, again and again
  // until it is the refusal.
  await vi.waitFor(() => expect(omar.events.at(-1)).toEqual(['onAgreeJoinConf', { agree: false }]), 10_000);
});
