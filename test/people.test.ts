/*
 * Follows friendships from the request to the parting, with a window for each side. The tests make
 * their own people with newcomer, so the lists of conversations begin empty and can be compared
 * whole. Most steps go by keyboard: focusOn waits for a field to take the focus and does not put
 * it there, so the text that follows also proves that the dialogs lead from field to field.
 */
import { expect, test } from 'vitest';
import { READY_MADE_PASSWORD } from '../service/record';
import { testClient } from '../service/testing';
import { press, startWith, write } from './support/chat';
import type { Client } from './support/client';
import { eventually, reads } from './support/waiting';
import { World } from './support/world';

const world = new World({ far: 800 });

/** Somebody new, who is a friend of the ready-made people only. */
async function newcomer(account: string, nickname: string): Promise<Client> {
  // The account gets the password of the ready-made people, and must exist before the client signs
  // in with it.
  await testClient(world.service.address).create(account, nickname, READY_MADE_PASSWORD);
  return startWith(world, account);
}

const focusOn = async (client: Client, role: string, name: string) => {
  const element = await client.see(role, name);
  await eventually(async () => expect(await element.evaluate((each) => each === document.activeElement)).toBe(true));
};

/** The names in the conversation list. */
const conversations = ({ main }: Client) =>
  main.$$eval('.conversation-name > span:first-child', (names) => names.map(({ textContent }) => textContent));

/** By keyboard, from the page of messages. */
async function ask(client: Client, account: string, note: string): Promise<void> {
  await press(client, 'button', 'Add');
  await press(client, 'menuitem', 'Add contact');
  await focusOn(client, 'textbox', 'Enter phone number or email');
  await write(client, account);
  await focusOn(client, 'textbox', 'Add a message to your request');
  await write(client, note);
}

test('people find each other, are friends with a chat at once, get names of the user’s own, and part', async () => {
  const [ada, ben] = await Promise.all([newcomer('ada@mail.example', 'Ada Swift'), newcomer('ben', 'Ben Stone')]);
  // The "<" must arrive as a plain character and not be taken for the beginning of a tag.
  await ask(ben, 'ada@mail.example', 'We met at the library <3');
  await press(ada, 'button', 'Contacts 1');
  await press(ada, 'link', 'New invites 1');
  await reads(ada.main, 'We met at the library <3');
  await press(ada, 'button', 'ACCEPT');
  await reads(ada.main, 'ACCEPTED');
  // Ben has done nothing since he asked: Ada's consent alone gives him the chat.
  await eventually(async () => expect(await conversations(ben)).toEqual(['Ada Swift']));

  await press(ada, 'button', 'Ben Stone');
  await press(ada, 'button', 'Remark');
  await focusOn(ada, 'textbox', 'Remark');
  // Puts the caret behind the name in the field, so that the addition makes "Ben Stone (library)"
  // and does not replace or split it.
  await ada.main.keyboard.press('End');
  await write(ada, ' (library)');
  await press(ada, 'button', 'Send message');
  await ada.see('heading', 'Ben Stone (library)');
  expect(await conversations(ada)).toEqual(['Ben Stone (library)']);
  // The name has to come back after a restart. From here on Ada's window is this new one.
  const again = await world.restart(ada);
  await eventually(async () => expect(await conversations(again)).toEqual(['Ben Stone (library)']));

  await (await ben.main.waitForSelector('.conversation > button'))!.press('Enter');
  await press(ben, 'button', 'Ada Swift');
  await press(ben, 'button', 'Delete contact');
  await reads(ben.main, 'Chat history with Ada Swift will also be deleted.');
  await press(ben, 'button', 'OK');
  // Ben deletes, and the chat goes on both sides, though Ada has done nothing.
  await eventually(async () => expect([await conversations(ben), await conversations(again)]).toEqual([[], []]));
  // Having parted does not keep Ben from asking again, and Ada's count starts anew at 1.
  await ask(ben, 'ada@mail.example', 'Sorry');
  await again.see('button', 'Contacts 1');
});

test('friends on two sites agree about each other, though the service is away when one of them asks', async () => {
  const { control } = world.service;
  const [ada, ben] = await Promise.all([newcomer('ada', 'Ada Swift'), newcomer('ben', 'Ben Stone')]);
  // The two accounts now live on different sites. The clients are restarted to follow them, and
  // each asks for consent again before it shows its messages.
  control.accounts.move('ada', 'DE');
  control.accounts.move('ben', 'BR');
  const [german, brazilian] = await Promise.all([world.restart(ada), world.restart(ben)]);
  for (const client of [german, brazilian]) await client.click('button', 'AGREE');
  await Promise.all([german.see('heading', 'Messages'), brazilian.see('heading', 'Messages')]);

  // Refused once only: the first search ends in the error, and the second Enter finds Ada without
  // the name being typed again.
  control.fault({ path: '/sns/SNS/client/ISNS/FindUserV2', refuse: true, times: 1 });
  await press(brazilian, 'button', 'Add');
  await press(brazilian, 'menuitem', 'Add contact');
  await focusOn(brazilian, 'textbox', 'Enter phone number or email');
  await write(brazilian, 'ada');
  await reads(brazilian.main, 'Network error. Check your network settings.');
  await brazilian.main.keyboard.press('Enter');
  await brazilian.see('heading', 'Add as contact');
  control.fault({ path: '/sns/SNS/client/IFriend/addFriend', refuse: true, times: 1 });
  await focusOn(brazilian, 'textbox', 'Add a message to your request');
  await brazilian.main.keyboard.type('Oi');
  // The first request is refused, so Enter is pressed again in each round until the dialog with
  // its field is gone.
  await eventually(async () => {
    await brazilian.main.keyboard.press('Enter');
    expect(await brazilian.main.$('[role="dialog"] input')).toBeNull();
  });
  await press(german, 'button', 'Contacts 1');
  await press(german, 'link', 'New invites 1');
  await press(german, 'button', 'ACCEPT');
  await eventually(async () => expect(await conversations(brazilian)).toEqual(['Ada Swift']));
  // Being friends has to hold on both sites, so each list of contacts is checked for the other
  // person.
  for (const [client, friend] of [[german, 'Ben Stone'], [brazilian, 'Ada Swift']] as const) {
    await (await client.see('button', 'Contacts')).press('Enter');
    await press(client, 'link', 'My contacts');
    await client.see('button', friend);
  }
});
