import { expect, test } from 'vitest';
import { press, startWith, write } from './support/chat';
import type { Client } from './support/client';
import { eventually, reads } from './support/waiting';
import { World } from './support/world';

const world = new World();

const openFirst = async ({ main }: Client) => (await main.waitForSelector('.conversation > button'))!.press('Enter');
const conversations = ({ main }: Client) =>
  main.$$eval('.conversation-name > span:first-child', (names) => names.map(({ textContent }) => textContent));

test('friends of two sites have a group, whose windows follow each change, until the last one leaves', async () => {
  const [lena, mei, atHome] = await Promise.all(['lena', 'mei', 'omar'].map((account) => startWith(world, account))) as [Client, Client, Client];
  world.service.control.accounts.move('omar', 'BR');
  const omar = await world.restart(atHome);
  await omar.click('button', 'AGREE');
  await omar.see('heading', 'Messages');

  await press(lena, 'button', 'Add');
  await press(lena, 'menuitem', 'Create group');
  await press(lena, 'button', 'Chat group');
  await press(lena, 'checkbox', 'Mei Rivers');
  await press(lena, 'checkbox', 'Omar Fields');
  await lena.click('textbox', 'Chat name (optional)');
  await lena.main.keyboard.type('Chess');
  world.service.control.fault({ path: '/sns/SNS/client/IGroup/createGroup', lose: true, times: 1 });
  await press(lena, 'button', 'OK');
  await reads(lena.main, 'Unable to create');
  await press(lena, 'button', 'OK');
  await lena.see('heading', 'Chess');
  for (const client of [mei, omar]) {
    await eventually(async () => expect(await conversations(client)).toEqual(['Chess']));
    await openFirst(client);
    await client.see('heading', 'Chess');
  }
  await press(omar, 'button', 'Group settings');

  await press(lena, 'button', 'Group settings');
  await press(lena, 'button', 'Chess');
  await lena.main.keyboard.type(' club');
  await lena.main.keyboard.press('Enter');
  for (const client of [lena, mei, omar]) await client.see('heading', 'Chess club');
  const lines = await lena.main.$$eval('[role="log"] p', (all) => all.map((each) => each.textContent!.trim()));
  expect(lines.filter((line) => line.startsWith('You invited'))).toEqual(['You invited Mei Rivers and Omar Fields to the group chat.']);

  await write(mei, 'Who begins?');
  await reads(lena.main, 'Who begins?');
  const meisPicture = () => lena.main.$eval('[role="log"] [aria-label="Mei Rivers"] img', (img) => img.getAttribute('src'));
  const picture = await meisPicture();
  await lena.main.click('.group-manage-row');
  await press(lena, 'button', 'Delete');
  // The page before has a button of this name, too.
  await lena.see('heading', 'Remove members');
  await (await lena.main.waitForSelector('.member-choice ::-p-aria(Mei Rivers)'))!.press('Enter');
  await press(lena, 'button', 'OK');
  await reads(omar.main, '2 people');
  await reads(lena.main, '(2)');
  await eventually(async () => expect(await meisPicture()).toBe(picture));
  await reads(mei.main, 'Lena Brook removed you from the group');
  expect(await mei.main.$('[role="textbox"]')).toBeNull();

  // Over two sites the manager has to agree to whom a member brings.
  await press(omar, 'button', 'Add members');
  await press(omar, 'checkbox', 'Mei Rivers');
  await press(omar, 'button', 'OK');
  await omar.click('textbox', 'The group admin needs to approve invitations before new members can join the group. Add a reason for inviting them.');
  await omar.main.keyboard.type('She has learned it');
  await omar.main.keyboard.press('Enter');
  await reads(lena.main, 'Mei Rivers applied to join Chess club');
  await openFirst(lena);
  await reads(lena.main, 'Reason: She has learned it');
  await press(lena, 'button', 'ACCEPT');
  await reads(lena.main, 'ACCEPTED');
  await reads(mei.main, 'Omar Fields invited you to join the group');
  await mei.see('textbox', 'Write something');
  await reads(omar.main, 'You invited Mei Rivers to the group chat.');

  await reads(lena.main, 'Omar Fields invited Mei Rivers to join the group');
  await openFirst(lena);
  await press(mei, 'button', 'Group settings');
  await press(lena, 'button', 'Group settings');
  for (const client of [lena, omar, mei]) {
    await press(client, 'button', 'LEAVE GROUP');
    await press(client, 'button', 'OK');
    await eventually(async () => expect(await conversations(client)).toEqual([]));
  }
});
