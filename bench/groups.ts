import { join } from 'node:path';
import { SharedRecord } from '../service/record';
import { testClient } from '../service/testing';
import { enter } from '../test/support/signIn';
import { snsClient } from '../test/support/snsClient';
import { Clients } from './clients';
import { addFriends } from './friends';
import { median, type Print } from './report';
import { longestTask } from './tasks';

const FRIENDS = 5000;
const MEMBERS = 500;
const OPENINGS = 20;

/** Whatever lists many people beside a chat: they show at once, and nothing else waits for them. */
export async function run(print: Print): Promise<void> {
  await Clients.lend(async (clients) => {
    const dataDir = join(clients.folder, 'service');
    const record = await SharedRecord.open(dataDir);
    const { friendIds } = addFriends(record, FRIENDS);
    record.close();
    const service = await clients.serve(dataDir);
    const client = await clients.start('client');
    const page = client.main;
    const measure = async (what: string, opener: string, shown: string, closer: string) => {
      const times: number[] = [];
      const work = await longestTask(page, async () => {
        for (let at = 0; at < OPENINGS; at++) times.push(await page.evaluate(open, opener, shown, closer));
      });
      print(`${what} painted after ${median(times).toFixed(1)} ms (aim: at most 100 ms); longest task ${work.toFixed(1)} ms (aim: at most 50 ms)`);
    };

    await enter(client, 'lena');
    await page.waitForSelector('.conversations', { timeout: 60_000 });
    service.control.sns.setFreeSize(MEMBERS);
    const sns = await snsClient(service.address, await testClient(service.address).signIn('lena'));
    const { reply } = await sns.post('IGroup/createGroup', { grpName: 'All', userList: friendIds.slice(0, MEMBERS - 1) });
    // A group that was made on another device has a chat here once something happens in it.
    await sns.post('IGroup/updateGroupInfo', { grpID: reply.grpID, grpName: 'Everybody' });
    await page.waitForSelector('.conversation > button', { timeout: 60_000 });
    await page.click('.conversation > button');
    await page.waitForFunction((count) => document.querySelector('.chat-header')?.textContent.includes(`(${count})`), { timeout: 60_000 }, MEMBERS);
    await measure(`choice among ${FRIENDS} friends`, 'Add members', '.people-picker-row', 'CANCEL');
    await client.click('button', 'Group settings');
    await client.see('heading', 'Group settings');
    await measure(`page with ${MEMBERS} members`, 'Members', '.group-users > button:nth-child(20)', 'Group settings');
  });
}

/**
 * In the page: presses the button that opens a view, and gives the time until that is painted. Closes it again. Buttons go by
 * the beginning of their names.
 */
async function open(opener: string, shown: string, closer: string): Promise<number> {
  const painted = () =>
    new Promise<void>((resolve) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve();
        port2.postMessage(undefined);
      }),
    );
  const until = async (isThere: boolean) => {
    while (Boolean(document.querySelector(shown)) !== isThere) await new Promise((resolve) => setTimeout(resolve));
  };
  const press = (name: string) =>
    [...document.querySelectorAll('button')].find(({ ariaLabel, textContent }) => (ariaLabel ?? textContent.trim()).startsWith(name))!.click();
  const start = performance.now();
  press(opener);
  await until(true);
  await painted();
  const time = performance.now() - start;
  press(closer);
  await until(false);
  await painted();
  return time;
}
