/*
 * Finds the longest task in a tutor's and a student's window while 500 others join their lesson.
 * The crowd has no browsers, only sockets that send a join request. Accounts, tokens and both
 * windows are ready beforehand, so the traces cover little but the arrivals.
 */
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { WebSocket } from 'ws';
import type { LiveJoinRequest } from '@/platform/media/common/liveLine';
import { LIVE_ROLE } from '@/platform/media/common/lives';
import { LINE_PATH } from '@/platform/media/common/roomLine';
import { testClient } from '../service/testing';
import { openLesson } from '../test/support/lesson';
import { enter, isIn } from '../test/support/signIn';
import { Clients } from './clients';
import type { Print } from './report';
import { longestTask } from './tasks';

const STUDENTS = 500;
/** Milliseconds in which they come. */
const COMING = 10_000;

/** The windows of a lesson into which a crowd comes, with the list of students open. */
export async function run(print: Print): Promise<void> {
  await Clients.lend(async (clients) => {
    const service = await clients.serve();
    const { addresses, create, signIn } = testClient(service.address);
    const tokens: string[] = [];
    for (let at = 0; at < STUDENTS; at++) {
      // Each name begins with a different Chinese character, seven code points after the one
      // before: student 2 gets 0x4e0e.
      await create(`student${at}`, `${String.fromCodePoint(0x4e00 + at * 7)} Student ${at}`);
      tokens.push((await signIn(`student${at}`, 'long enough')).accessToken);
    }
    // Uses `lesson`, which is set further down, so it may be called only after that. The list of
    // students is opened here, so that the arrivals have something to update.
    const enterLesson = async (account: string, name: string, role: 'creator' | 'student'): Promise<Page> => {
      const client = await clients.start(account);
      await enter(client, account);
      await isIn(client, name);
      const page = await openLesson(client, role, lesson);
      await (await page.waitForSelector('#tab-students', { visible: true }))!.click();
      return page;
    };
    const { classroom } = service.control;
    classroom.setTutor('lena');
    const lesson = classroom.addLesson(classroom.addCourse('lena').id, { startTime: Date.now() });
    const tutor = await enterLesson('lena', 'Lena Brook', 'creator');
    const student = await enterLesson('mei', 'Mei Rivers', 'student');

    const lines: WebSocket[] = [];
    const come = async () => {
      for (const [at, accessToken] of tokens.entries()) {
        // Only the first "http" is replaced, so "https" becomes "wss".
        const line = new WebSocket(addresses.liveUrl.replace('http', 'ws') + LINE_PATH);
        lines.push(line);
        const device = { deviceId: String(at), deviceType: 'Windows', terminalType: '1', version: '1.0.9.300' };
        const room = { accessToken, liveRoomId: lesson.roomId, businessRole: LIVE_ROLE.CDN_AUDIENCE };
        const request: LiveJoinRequest = { ...device, ...room, mic: 0, camera: 0 };
        // A socket can't send before it is open, and the loop doesn't wait for that.
        line.on('open', () => line.send(JSON.stringify([1, 'join', request])));
        // 10,000 ms for 500 students makes one every 20 ms, a little more with the work in
        // between.
        await delay(COMING / STUDENTS);
      }
      for (const page of [tutor, student]) {
        // 501 are expected: the crowd and the student who has a window. Waiting for the number
        // keeps the traces running until both lists show the last arrival.
        await page.waitForFunction((people) => document.querySelector('#tab-students')!.textContent.includes(people), {}, String(STUDENTS + 1));
      }
    };
    let ofStudent = 0;
    // The student's trace runs inside the tutor's, so the crowd comes once for both. `longestTask`
    // returns only its own number, which is why the inner one goes out through `ofStudent`. The
    // sockets are ended even if something fails.
    const ofTutor = await longestTask(tutor, async () => (ofStudent = await longestTask(student, come))).finally(() => {
      for (const line of lines) line.terminate();
    });
    for (const [window, longest] of [['tutor', ofTutor] as const, ['student', ofStudent] as const]) {
      print(`longest task of the ${window}'s window while ${STUDENTS} students come in: ${longest.toFixed(1)} ms (aim: at most 50 ms)`);
    }
  });
}
