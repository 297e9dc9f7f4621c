/*
 * Plays one long story with two signed-in clients on one service: Lena creates a group, and she
 * and Omar then share its notice and a vote. The steps build on one another, because the text of
 * the notice grows from step to step and the last checks read all of it. Between them the test
 * makes requests fail or stops the service, to see that nothing is lost or made twice.
 */
import type { ElementHandle } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { startWith } from './support/chat';
import type { Client } from './support/client';
import { clickOn, overwrite } from './support/clickOn';
import { signOut } from './support/signIn';
import { eventually } from './support/waiting';
import { World } from './support/world';

/**
 * Has to stand at the top of the file: its constructor registers the hooks that start and end the
 * service around the test.
 */
const world = new World();

/**
 * The captions in the order of the page, so that comparing the whole list also shows a bubble too
 * many.
 */
const bubbles = ({ main }: Client) => main.$$eval('.bubble-bar button', (all) => all.map((each) => each.textContent.trim()));

async function openTeam(client: Client): Promise<void> {
  await clickOn(client.main, '.conversation ::-p-text(Garden)');
  await client.see('heading', 'Garden');
}

/** The page with the group's votes, inside the drawer. */
const voting = ({ main }: Client) => main.waitForFrame((frame) => frame.url().includes('/web/voting'));

test('a team has a notice and votes beside its chat', async () => {
  const [lena, omar] = await Promise.all([startWith(world, 'lena'), startWith(world, 'omar')]);
  // Runs twice below, from the menu on, because the first try is made to fail.
  const create = async () => {
    await lena.click('button', 'Add');
    await lena.click('menuitem', 'Create group');
    await clickOn(lena.main, '.team-templates ::-p-text(Team)');
    await (await lena.see('textbox', 'Name')).type('Garden');
    await lena.click('button', 'CREATE');
  };
  // The fault holds for one request, so the second `create()` gets through.
  world.service.control.fault({ path: '/', method: 'client.createTeam', lose: true, times: 1 });
  await create();
  await lena.main.waitForSelector('text/Network error. Try again later.');
  await lena.closeDialog();
  await create();
  // The way on has the focus.
  await lena.main.waitForFunction(() => document.activeElement?.textContent?.trim() === 'ADD MEMBERS');
  await lena.main.keyboard.press('Enter');
  await lena.click('checkbox', 'Omar Fields');
  await lena.click('button', 'OK');
  await openTeam(lena);
  // Had both tries made a group, there would be two conversations here.
  expect(await lena.main.$$('.conversation')).toHaveLength(1);
  // The names of the interfaces in the usage records that the service has received; records
  // without such a name give undefined, which does no harm to `toContain`.
  const asked = () => world.service.control.received.list('usage').map(({ fields }) => (fields.data as { cd?: { interfaceName?: string } }).cd?.interfaceName);
  await eventually(() => expect(asked()).toContain('getGroupInfo'));
  await openTeam(omar);

  await lena.click('button', 'Group settings');
  await lena.click('button', 'Group notice');
  const notice = (await lena.main.waitForSelector('.group-notice textarea'))!;
  await notice.type('From the moderator');
  await lena.click('button', 'POST');
  await lena.main.waitForSelector('text/Contains sensitive words. Please change it.');
  await overwrite(notice, 'Bring boots');
  // Keeps the port taken until `goOn` starts the service there again with the same data, so the
  // clients find the group and their session at the old address.
  const goOn = await world.stopService();
  await lena.click('button', 'POST');
  await lena.main.waitForSelector('text/Unable to post. Try again later.');
  await goOn();
  // The field still holds the text after the failed try, so pressing the button again is enough.
  await lena.click('button', 'POST');
  await eventually(async () => expect(await bubbles(omar)).toEqual(['Group notice']));
  // His client may not know yet that the service is back, and says so in the drawer, which lies over the button.
  await eventually(async () => {
    await (await omar.see('button', 'Group notice')).press('Enter');
    // Shorter than the minute that `eventually` has, which leaves time to press the button again
    // if the notice doesn't come.
    await omar.main.waitForSelector('text/Bring boots', { timeout: 2000 });
  });

  // A lost request holds up the notice for a while, and the way to another page loses nothing of it.
  world.service.control.fault({ path: '/', method: 'client.getGroupTodo', status: 500, times: 1 });
  await lena.click('button', 'Group settings');
  await lena.click('button', 'Group notice');
  await lena.main.waitForSelector('text/Network error. Try again later.');
  const field = (await lena.main.waitForSelector('.group-notice textarea')) as ElementHandle<HTMLTextAreaElement>;
  // The field is there before its text is. Typing earlier would mix the new words with a notice
  // that is still loading.
  await eventually(async () => expect(await field.evaluate(({ value }) => value)).toBe('Bring boots'));
  // Goes to whatever has the focus, so this also shows that the field has it, with the caret
  // behind the old text.
  await lena.main.keyboard.type(' and gloves');
  // Nobody presses POST this time: leaving the page has to save the text, which Omar then reads.
  await lena.click('button', 'Contacts');
  await (await omar.see('button', 'Group settings')).press('Enter');
  await omar.click('button', 'Group notice');
  await omar.main.waitForSelector('text/and gloves');
  await lena.click('button', 'Messages');
  await openTeam(lena);

  // The drawer lies over the button.
  await (await omar.see('button', 'Group settings')).press('Enter');
  await omar.click('button', 'Vote');
  const his = await voting(omar);
  await omar.click('button', 'New vote', his);
  await (await omar.see('textbox', 'Question', his)).type('When?');
  await (await omar.see('textbox', 'Answer 1', his)).type('Today');
  await (await omar.see('textbox', 'Answer 2', his)).type('Tomorrow');
  // The browser sends again what has lost its answer: it is still one vote.
  world.service.control.fault({ path: '/web/voting/start', lose: true, times: 1 });
  await omar.click('button', 'Start', his);
  await eventually(async () => expect(await bubbles(lena)).toEqual(['Group notice', 'When?']));
  await lena.click('button', 'When?');
  const hers = await voting(lena);
  // Lena chooses the other answer than the first, so a default choice could not pass for hers.
  await lena.click('radio', 'Tomorrow', hers);
  await lena.click('button', 'Vote', hers);
  await hers.waitForSelector('text/Votes: 1');
  // The bubble of a vote goes once she has voted, while that of the notice stays.
  await eventually(async () => expect(await bubbles(lena)).toEqual(['Group notice']));
  await lena.click('button', 'Back to first page');
  await lena.see('button', 'New vote', hers);
  await lena.see('heading', 'Votes');

  // Whoever signs out loses nothing of the notice, either, unless they want to.
  await (await lena.see('button', 'Group settings')).press('Enter');
  await lena.click('button', 'Group notice');
  await eventually(async () => expect(await lena.main.$eval('.group-notice textarea', ({ value }) => value)).toBe('Bring boots and gloves'));
  await lena.main.keyboard.type(' and hats');
  // Saving fails once, which is why signing out asks about the draft. After CANCEL the fault is
  // used up, so `signOut` can save the text and gets no question.
  world.service.control.fault({ path: '/', method: 'client.updateGroupTodo', status: 500, times: 1 });
  await lena.click('button', 'Lena Brook');
  await lena.click('button', 'LOG OUT');
  await lena.main.waitForSelector('text/The draft will be discarded if you exit without saving it. Exit anyway?');
  await lena.click('button', 'CANCEL');
  await signOut(lena, 'Lena Brook');
  await (await omar.see('button', 'Group settings')).press('Enter');
  await omar.click('button', 'Group notice');
  // Read by the other client, so the words must have reached the service and not just Lena's own
  // window.
  await omar.main.waitForSelector('text/Bring boots and gloves and hats');
});
