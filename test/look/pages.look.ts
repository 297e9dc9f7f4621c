/*
 * Leads a tutor and a student through the client once per language, from the start page over
 * chats, meetings and courses to a shared screen and a crash. `look` sets the window size, saves a
 * picture and runs `faultyTexts` in the page; `open` wraps it for menus and dialogs that have to
 * be closed again. What they find gathers in `found` under the picture's name and is written out
 * at the end. Elements are found by class, icon or catalogue text, because the labels change with
 * the language.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { test } from 'vitest';
import { READY_MADE_PASSWORD } from '../../service/record';
import type { Client } from '../support/client';
import { clickOn } from '../support/clickOn';
import { openLesson } from '../support/lesson';
import { newMeeting } from '../support/meetingRoom';
import { testBrowser } from '../support/testDevices';
import { World } from '../support/world';

/** Saves pictures of the main pages in the languages that `LOOK` names, and lists the texts that are cut off. Nothing fails. */
const languages = process.env.LOOK!.split(',');
const folder = join(process.cwd(), 'look');
/** The least that the windows allow. */
const MAIN = { width: 996, height: 652 };
const LESSON = { width: 800, height: 600 };
const MEETING = { width: 1200, height: 675 };
const MEETING_BAR = { width: 580, height: 76 };
const LESSON_BAR = { width: 408, height: 92 };
const CATALOGUES = ['src/langs', 'src/im/langs', 'src/conference/langs', 'src/classroom/langs', 'service/langs'];

/**
 * Merges the catalogues of one language into one table; where two files have the same key, the
 * later one in `CATALOGUES` wins. The paths are relative, so the run has to start in the project's
 * root folder.
 */
async function textsIn(language: string): Promise<Record<string, string>> {
  const files = await Promise.all(CATALOGUES.map((each) => readFile(join(each, `${language}.json`), 'utf8')));
  return Object.assign({}, ...files.map((each) => JSON.parse(each) as object)) as Record<string, string>;
}

const world = new World();

/** Texts that don't fit their place or stand outside the window, and those that nobody has translated. */
const faultyTexts = (page: Page, foreign: string[]) =>
  page.evaluate((foreign) => {
    // This function runs in the page, so it can use only its argument and what the page itself
    // offers.
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const cut = new Set<string>();
    while (texts.nextNode()) {
      const text = texts.currentNode.textContent!.trim();
      const element = texts.currentNode.parentElement!;
      if (!text || !element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
      // The class of a new course is called so.
      if (text === 'Class') continue;
      // Besides English leftovers this catches bare keys such as `OV_Contact_CreateGroup`, which
      // appear when a key is shown in place of its text.
      if (foreign.includes(text.toLowerCase()) || /(OV|CONF|KVT)_\w/.test(text)) cut.add(`${text} (not translated)`);
      const range = document.createRange();
      range.selectNodeContents(texts.currentNode);
      const place = range.getBoundingClientRect();
      if (!place.width) continue;
      // Goes up through the ancestors, since a text may fit its own element and still be clipped
      // by a box further out. Boxes with visible overflow clip nothing and are passed over.
      for (let box: Element | null = element; box && box !== document.body; box = box.parentElement) {
        const { overflowX, overflowY } = getComputedStyle(box);
        if (overflowX === 'visible' && overflowY === 'visible') continue;
        const { left, right, top, bottom } = box.getBoundingClientRect();
        // For screen readers only, or on a page that is turned away.
        if (right - left < 2 || place.right <= left || place.left >= right) break;
        // A box that scrolls sideways doesn't count, as its text can still be reached. One pixel
        // of overhang is allowed for rounding.
        const isWide = overflowX !== 'auto' && overflowX !== 'scroll' && (place.left < left - 1 || place.right > right + 1);
        // Three pixels are allowed here: with the box ending at 100, a text that ends at 103
        // passes and one that ends at 104 is listed.
        const isHigh = overflowY === 'hidden' && (place.top < top - 3 || place.bottom > bottom + 3);
        if (isWide || isHigh) cut.add(text);
        // Inside a box that scrolls up and down, the text's present position says nothing about
        // the boxes further out, so the climb ends here.
        if (overflowY === 'auto' || overflowY === 'scroll') break;
      }
    }
    // Placeholders aren't text nodes and the walk above misses them, so each is measured in a
    // temporary element with the field's font.
    for (const field of document.querySelectorAll('input')) {
      if (field.value || !field.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
      const { font, paddingLeft, paddingRight } = getComputedStyle(field);
      // `clientWidth` includes the padding: a field of 200 with 12 on either side leaves 176 for
      // the hint.
      const room = field.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight);
      // The page's language has a say in the font.
      const hint = document.createElement('span');
      // `fixed` keeps the element from moving the page's layout, and `pre` keeps the hint on one
      // line, so its full width is measured.
      Object.assign(hint.style, { position: 'fixed', whiteSpace: 'pre', font });
      hint.textContent = field.placeholder;
      document.body.append(hint);
      if (hint.getBoundingClientRect().width > room + 1) cut.add(`${field.placeholder} (in a field)`);
      hint.remove();
    }
    // The result travels to the test as plain data, and a `Set` would lose its contents on the
    // way.
    return [...cut];
  }, foreign);

// One test for each language in `LOOK`. The variable must be set, or the `split` above throws
// while the file is loading.
test.for(languages)('%s', { timeout: 300_000 }, async (language) => {
  await mkdir(join(folder, language), { recursive: true });
  const found: Record<string, string[]> = {};
  const english = await textsIn('en_US');
  // English lies underneath, so a lookup by key still gives a text where the language has no
  // entry.
  const texts = { ...english, ...(await textsIn(language)) };
  const own = new Set(Object.values(texts).map((text) => text.toLowerCase()));
  // English texts that the merged table no longer contains. A word that is the same in both
  // languages stays in `own` and isn't listed, and for `en_US` the list is empty.
  const foreign = Object.values(english).map((text) => text.toLowerCase()).filter((text) => text && !own.has(text));
  async function look(page: Page, name: string, size = MAIN): Promise<void> {
    await page.setViewport(size);
    // Pages fade in.
    await new Promise((resolve) => setTimeout(resolve, 700));
    await page.screenshot({ path: join(folder, language, `${name}.png`) });
    const cut = await faultyTexts(page, foreign);
    if (cut.length) found[name] = cut;
  }

  async function start(account: string, tone: number): Promise<Client> {
    // Language, account and process number keep the folders of different starts apart; `mkdir`
    // would throw if the folder already existed.
    const userData = join(tmpdir(), `orvane-look-${language}-${account}-${process.pid}`);
    await mkdir(userData, { mode: 0o700 });
    // Written before the start, so that the very first page already comes up in the wanted
    // language.
    await writeFile(join(userData, 'config.json'), JSON.stringify({ my: { locale: language } }));
    const client = await world.start(undefined, { userData, env: { ORVANE_BROWSER: testBrowser(userData, { person: true, tone }) } });
    if (account === 'lena') await look(client.main, 'start');
    await client.main.locator('.landing-log-in').click();
    if (account === 'lena') await look(client.main, 'terms');
    await client.main.locator('.sign-agreement-actions .el-button--primary').click();
    // The sign-in form stands in a frame of its own, so its fields have to be looked up there and
    // not in the main page.
    const provider = await client.main.waitForFrame((frame) => frame.url().includes('/account/sign-in'));
    const [name, password] = ['input:not([type=password])', 'input[type=password]'].map((field) => provider.locator(`${field}:not([type=hidden])`));
    await name!.fill(account);
    await password!.fill(READY_MADE_PASSWORD);
    await provider.locator('button[type=submit], form button').click();
    await client.main.waitForFunction(() => location.hash.includes('im'), { timeout: 30_000 });
    return client;
  }

  // Menu items are found by their translated text, so the key must exist in the catalogues.
  const item = (key: string) => `aria/${texts[key]}[role="menuitem"]`;

  const lena = await start('lena', 500);
  const omar = await start('omar', 1500);
  const { main } = lena;
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', ['omar'], { name: 'Physics' });
  const lesson = classroom.addLesson(course.id, { startTime: Date.now(), name: 'Light' });

  async function go(route: string, name?: string): Promise<void> {
    await main.evaluate((to) => (location.hash = to), route);
    if (name) await look(main, name);
  }
  /** What a press of each of these brings, one after the other; what has opened closes again. */
  async function open(page: Page, steps: Record<string, string[]>, size = MAIN): Promise<void> {
    for (const [name, presses] of Object.entries(steps)) {
      // A press that finds nothing is noted under the picture's name, and the walk goes on with
      // the next entry.
      try {
        for (const selector of presses) await clickOn(page, selector);
        await look(page, name, size);
      } catch (error) {
        found[name] = [String(error)];
      }
      await page.keyboard.press('Escape');
      // Forms with something in them stay until they are closed.
      await page.$$eval('.el-dialog__headerbtn', (buttons) => buttons.forEach((each) => (each as HTMLElement).click()));
      // Gives the closing dialog time to go, so it can't cover what the next entry presses.
      await new Promise((resolve) => setTimeout(resolve, 400));
    }
  }

  await go('#/imNoMessage', 'messages');
  await open(main, { card: ['.left-menu-person'], add: ['[aria-haspopup="menu"]'] });
  // `open` has closed this menu again, so it is opened anew for the steps that lead on to a group.
  await clickOn(main, '[aria-haspopup="menu"]');
  await clickOn(main, item('OV_Contact_CreateGroup'));
  await look(main, 'group-kind');
  await clickOn(main, '.create-group button');
  for (const name of ['Mei Rivers', 'Omar Fields']) await clickOn(main, `aria/${name}[role="checkbox"]`);
  await look(main, 'group-people');
  await clickOn(main, '.el-dialog .el-button--primary');
  await main.waitForSelector('.chat-header h2');
  await look(main, 'group');
  await clickOn(main, `aria/${texts.OV_Message_GroupSetting}[role="button"]`);
  await look(main, 'group-settings');
  for (const [name, route] of Object.entries({
    contacts: '#/contact',
    invites: '#/newInvite',
    groups: '#/myTeam',
    meetings: '#/conference',
  })) {
    await go(route, name);
  }
  const button = (number: number) => `.meetings-actions button:nth-of-type(${number})`;
  await open(main, {
    'meeting-join': [button(1)],
    'meeting-start': [button(2)],
    'meeting-schedule': [button(3)],
  });
  // The form is opened a second time because its lower end needs scrolling, which `open` can't do
  // between its presses.
  await clickOn(main, button(3));
  await main.$eval('.invitees-add', (place) => place.scrollIntoView());
  await look(main, 'meeting-schedule-end');
  await main.keyboard.press('Escape');
  await go('#/desk/deskTab', 'desk');
  await go('#/desk/classroom/course', 'courses');
  await open(main, {
    'course-new': ['.list-search button', item('KVT_Class_Create_Course')],
    'course-menu': ['.course-info > header button'],
    'lesson-new': ['.course-info > header button', item('KVT_Chapter_Create')],
  });
  await clickOn(main, '.course-lesson');
  await look(main, 'lesson');
  await go('#/desk/classroom/class', 'classes');
  await open(main, { 'class-new': ['.list-search button', item('KVT_Liveportal_stuCreatClass')] });
  await go('#/settings', 'settings');
  // The browser stops at the end of the content, so any number larger than its height leads to the
  // bottom.
  await main.evaluate(() => document.querySelector('.settings-sections')!.scrollTo(0, 9999));
  await look(main, 'settings-end');

  const enterMeeting = await newMeeting(world.service.address, 'lena', 'omar');
  const hers = await enterMeeting(lena, 'lena');
  const his = await enterMeeting(omar, 'omar');
  await look(hers, 'meeting', MEETING);
  await open(hers, {
    'meeting-people': ['.conf-tool-bar > button:has([href$="ic_participants"])'],
    'meeting-more': ['.conf-tool-bar button:has([href$="ic_conf_more"])'],
    'meeting-leave': ['.conf-tool-bar .el-button--danger'],
  }, MEETING);
  await clickOn(hers, '.conf-tool-bar > button:has([href$="ic_share"])');
  await look(hers, 'meeting-share', MEETING);
  await clickOn(hers, '.el-dialog:has(.share-sources) .el-button--primary');
  // Sharing opens a separate small window, which is fetched from the client because `hers` remains
  // the meeting's page.
  await look(await lena.window('static/share'), 'meeting-bar', MEETING_BAR);
  await Promise.all([hers.close(), his.close()]);

  const tutor = await openLesson(lena, 'creator', lesson);
  const student = await openLesson(omar, 'student', lesson);
  await tutor.locator('.te-camera-buttons > button:last-child').click();
  await look(tutor, 'tutor', LESSON);
  await look(student, 'student', LESSON);
  await clickOn(tutor, 'button:has([href$="ic_lesson_share"])');
  await clickOn(tutor, '.share-sources label');
  await look(tutor, 'tutor-share', LESSON);
  await clickOn(tutor, '.el-dialog:has(.share-sources) footer button');
  await look(await lena.window('static/share'), 'tutor-bar', LESSON_BAR);
  await Promise.all([tutor.close(), student.close()]);

  // The crash comes last, as the walk then continues in the page that `revived` returns and no
  // longer in `main`.
  await lena.crash();
  const crashed = await lena.revived('/static/crash/');
  // Without a screen the browser takes room from the page for a bar that nobody sees.
  await look(crashed, 'crash', await crashed.evaluate(() => ({ width: outerWidth, height: outerHeight })));
  // Written after the whole walk, while the pictures are saved along the way. Without findings the
  // file holds an empty object.
  await writeFile(join(folder, language, 'cut.json'), JSON.stringify(found, null, 2));
});
