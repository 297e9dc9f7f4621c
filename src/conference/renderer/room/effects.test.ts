/*
 * Runs the effects of the own camera against a small imitation of the media client, which notes in
 * one string what others would see. Settings, fetched pictures and toasts are kept in plain
 * variables that start afresh before each test. Calling open again within a test keeps the
 * settings and so plays the next meeting.
 */
import { beforeEach, expect, test } from 'vitest';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import type { ConfigValues, Storage } from '@/framework/common/stores';
import type { BackgroundImages, Callback } from '@/platform/media/renderer/conference';
import { createEffects } from './effects';

const AT = 'https://pictures.example/';
const OFFER = { cpuLimit: ['all'], userIdLimit: [''], resUrl: AT, metaFile: 'list' };
const USER = '100000789';

let settings: Partial<ConfigValues>;
/** What is seen of the room now, and what the next request is answered. */
let seen: string;
let answer: number;
let fetched: unknown[];
let list: string[];
let told: string[];

/**
 * Switching a kind off clears the view only if that kind is showing, and any answer but 0 changes
 * nothing. So it shows whether "NO" ends a blur as well as a picture.
 */
const background = (kind: string) => async (on: boolean, value: string | number) => {
  if (answer === 0 && (on || seen.startsWith(kind))) seen = on ? `${kind} ${value}` : 'room';
  return answer;
};

function open(offer: object = OFFER) {
  // Answers within the call, so the pictures are there as soon as showBackgroundBlurWin returns.
  const getBackgroundImages = (_address: string, callback: Callback<BackgroundImages>) =>
    callback({ code: 0, msg: '', result: { backImage: { backGround: list.map((url) => ({ url })) }, blur: { radius: '15' } } });
  return createEffects({
    conference: {
      setBackgroundBlur: background('blur'),
      setBackgroundReplace: background('picture'),
      setBeautyEffectOption: async () => answer,
      getBackgroundImages,
    },
    settings: {
      // Looks the variable up at each call, so a test may replace the settings after open.
      getItem: (key: keyof ConfigValues) => settings[key],
      setItem: (key: string, value: unknown) => void Object.assign(settings, { [key]: value }),
    } as unknown as Storage<ConfigValues>,
    fetchPictures: async (...request) => fetched.push(request),
    getProcessor: async () => 'Fast 9000',
    getOffer: async () => offer as typeof OFFER,
    toast: (text) => told.push(text),
  });
}

beforeEach(() => {
  fixSysConfig({} as SysConfig);
  told = [];
  // Two of the four addresses are to be dropped, the one with http and the one whose name is "..".
  // This makes c.png number 1 in the list, not 3.
  [settings, seen, answer, fetched, list] = [{}, 'room', 0, [], [`${AT}a.png`, 'http://unsafe/b.png', `${AT}..`, `${AT}c.png`]];
});

// "789" is the end of USER, and "Fast" is a part of the processor's name. An empty list of
// processors matches none.
test.each([
  ['everybody', OFFER, true],
  ['nobody without an offer', {}, false],
  ['these people only', { ...OFFER, userIdLimit: ['789'] }, true],
  ['other people only', { ...OFFER, userIdLimit: ['788'] }, false],
  ['these processors only', { ...OFFER, cpuLimit: ['Slow', 'Fast'] }, true],
  ['no processor', { ...OFFER, cpuLimit: [] }, false],
])('backgrounds are for %s', async (_whom, offer, isOffered) => {
  const effects = open(offer);
  await effects.initBackgroundBlur(USER);
  expect(effects.isSupportBackgroundBlur).toBe(isOffered);
});

test('a picture or a blurred room lasts until the person wants none, over the end of the meeting', async () => {
  let effects = open();
  await effects.initBackgroundBlur(USER);
  effects.showBackgroundBlurWin();
  expect(effects.backgroundBlurImages).toEqual([{ url: `${AT}a.png` }, { url: `${AT}c.png` }]);
  expect(fetched).toEqual([[[`${AT}a.png`, `${AT}c.png`], false]]);
  await effects.chooseBackgroundBlur(1);
  expect(seen).toBe('picture /-/conference/backgrounds/c.png');

  // The new meeting begins with a plain room, and only the settings remember the picture.
  seen = 'room';
  effects = open({});
  await effects.initBackgroundBlur(USER);
  // The room is blurred first and the picture set after it, so the picture is what remains.
  expect(seen).toBe('picture /-/conference/backgrounds/c.png');
  // Nobody is left with what they can't end.
  expect(effects.isSupportBackgroundBlur).toBe(true);

  effects = open();
  await effects.initBackgroundBlur(USER);
  effects.showBackgroundBlurWin();
  // The mark is found by the kept name, c.png, in the list that has just been loaded.
  expect(effects.backgroundBlurType).toBe(1);
  // The radius 15 comes from the loaded list, as text, and replaces the built-in 22.
  await effects.chooseBackgroundBlur('blur');
  expect([seen, settings['my.videoBackground']]).toMatchObject(['blur 15', { type: 'blur', blur: 15 }]);
  await effects.chooseBackgroundBlur('NO');
  expect([seen, settings['my.videoBackground']]).toMatchObject(['room', { type: 'NO' }]);
});

test('who clicks quickly gets the last choice', async () => {
  const effects = open();
  // Both calls mark their choice before either is carried out. When the blur's turn comes, "NO" is
  // marked already, and the blur is skipped.
  await Promise.all([effects.chooseBackgroundBlur('blur'), effects.chooseBackgroundBlur('NO')]);
  expect([seen, effects.backgroundBlurType]).toEqual(['room', 'NO']);
});

test('what is refused is told and neither marked nor kept, and a missing picture is fetched anew', async () => {
  const effects = open();
  await effects.initBackgroundBlur(USER);
  effects.showBackgroundBlurWin();
  answer = 105;
  // 0 is the first picture here, not the absence of one.
  await effects.chooseBackgroundBlur(0);
  expect(fetched.at(-1)).toEqual([[`${AT}a.png`, `${AT}c.png`], true]);
  await effects.setBeautyEffect(false);
  // Two toasts, one for the picture and one for beauty. The mark has gone back to "NO", and
  // nothing was written to the settings.
  expect([effects.backgroundBlurType, effects.beautySwitch, told.length, settings]).toEqual(['NO', true, 2, {}]);
});

test('the room changes whether beauty is on, never how much', async () => {
  const effects = open();
  // Set after open, as if the level were changed during the meeting: it is read again when the
  // switch is saved, so 0.4 stays.
  settings = { 'my.beautyParams': { beautySwitch: true, beautyLevel: 0.4 } };
  await effects.setBeautyEffect(false);
  expect(settings['my.beautyParams']).toEqual({ beautySwitch: false, beautyLevel: 0.4 });
});
