import { beforeAll, expect, test } from 'vitest';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import { i18n } from '@/langs';
import type { TextTable } from '@/langs/catalogue';
import { digest, formatPhone } from './accountDigest';
import { maskAccount } from './accountText';
import { checkFileName } from './fileNames';
import { isMergeSendMsg, itemOf, readRecord } from './mergedRecord';
import { compareSeq, nextSeq } from './sequence';
import { getTimeStyle } from './timeStyle';

beforeAll(async () => {
  fixSysConfig({ accountDigestSalt: 'SALT' } as SysConfig);
  await i18n.addCatalogue('IM_MODULE.', import.meta.glob<TextTable>('../langs/*.json', { import: 'default' }));
  await i18n.setLocale('en_US');
});

test.each([
  ['me@mail.example', 'DE', 'me@mail.example'],
  ['0171 23', 'DE', '0171 23'],
  ['+4917123', 'CN', '004917123'],
  ['017123', 'DE', '004917123'],
  ['4917123', 'DE', '004917123'],
  ['0612345', 'IT', '00390612345'],
  ['13800', 'XX', '008613800'],
])('%s of %s is found by %s', (account, country, expected) => {
  expect(formatPhone(account, country)).toBe(expected);
});

test('the digest belongs to the account and the salt', async () => {
  expect(await digest('')).toBe('');
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode('004917123:SALT'));
  expect(await digest('+4917123')).toBe(Buffer.from(bytes).toString('hex'));
});

test.each([
  ['', ''],
  ['1234', '1234'],
  ['12345', '*2345'],
  ['12345678', '123******78'],
  ['13812345678', '138******78'],
  ['jo@mail.example', '**@mail.example'],
  ['joe.bell@mail.example', 'joe.be**@mail.example'],
  ['joe.bells@mail.example', 'joe.b****@mail.example'],
  ['12345678@mail.example', '****5678@mail.example'],
  ['13812345678@mail.example', '138****5678@mail.example'],
  ['lena', 'lena'],
])('others read the account %s as "%s"', (account, expected) => {
  expect(maskAccount(account)).toBe(expected);
});

test.each([
  ['a.PNG', /^a\.PNG$/],
  ['', /^[\da-f-]{36}$/],
  ['a.exe', /^notsupported$/],
  ['a.', /^notsupported$/],
  ['../../a.png', /^\.\._\.\._a\.png$/],
  ['..\\a.png', /^\.\._a\.png$/],
  ['11:45 <why?>|"*".pdf', /^11_45 _why______\.pdf$/],
  ['bill\u202efdp.doc', /^bill_fdp\.doc$/],
  [`\u2067\u2069\ud83d${'😀'.repeat(100_000)}ab.pdf`, /^___(😀){88}…(😀){7}ab\.pdf$/],
])('a file called "%s" is kept as %s', (name, expected) => {
  expect(checkFileName(name)).toMatch(expected);
});

test.each([
  [new Date(2024, 4, 9, 9, 5), '9:05'],
  [new Date(2024, 4, 8, 0, 30), 'Yesterday'],
  [new Date(2024, 0, 3), '1/3'],
  [new Date(2023, 0, 3), '2023/1/3'],
  [new Date(2024, 5, 1), ''],
])('%s is shown as "%s"', (time, expected) => {
  expect(getTimeStyle(time.getTime(), new Date(2024, 4, 9, 12))).toBe(expected);
});

test('a message of New Year\'s Eve has its year on New Year\'s Day', () => {
  expect(getTimeStyle(new Date(2023, 11, 31, 23).getTime(), new Date(2024, 0, 1))).toBe('2023/12/31');
});

test('a merged record reads as people wrote it', () => {
  const record = (items: object[]) => JSON.stringify({ type: 'forward', content: { description: items } });
  const texts = (items: object[]) => readRecord(record(items))!.items.map((item) => itemOf(item).description);
  const sent = { fileMediaUrl: 'x', localMediaUrl: '/phone/a.png', description: 'a.png' };
  expect(texts([sent, { ...sent, localMediaUrl: '/phone/a.pdf', description: 'a.pdf' }, { description: '{"combine_type":6}' }, { description: record([]) }, { description: 'hi' }]))
    .toEqual(['[Image]', 'a.pdf', '[Voice message]', '[Chat history]', 'hi']);
  const unsupported = i18n.t('IM_MODULE.OV_Message_NotSupported');
  const strange = [{ description: { toString: 1 } }, { description: 7 }, { name: null, description: null }, {}, { mtsUrl: 1, fileMediaUrl: 'x' }];
  expect(texts(strange)).toEqual(strange.map(() => unsupported));
  const [item] = readRecord('{"type":"forward","content":{"description":[{"senderId":12345678901234567890}]}}')!.items;
  expect(itemOf(item).senderId).toBe('12345678901234567890');
  expect(isMergeSendMsg('{"type":"forward","senderId":12e30}')).toBe(true);
  expect([record([]), '{"type":"other"}', '{', 'null', 'hi'].map(isMergeSendMsg)).toEqual([true, false, false, false, false]);
});

test('sequence numbers of any length are ordered; a missing one comes last', () => {
  expect(['100000000000000000000', null, '-1', 7, '99999999999999999999'].sort(compareSeq)).toEqual([
    '-1', 7, '99999999999999999999', '100000000000000000000', null,
  ]);
  expect(nextSeq('99999999999999999999')).toBe('100000000000000000000');
});
