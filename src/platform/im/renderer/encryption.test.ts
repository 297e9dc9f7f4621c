/*
 * Checks which conversations count as encrypted when the module asks for encryption: a group with
 * country CN is plain even for a user in DE, a single chat only if both are in CN, and an empty
 * country gets encryption.
 */
import { expect, test } from 'vitest';
import type { AccountInfo, ChatType } from '../common/types';
import { IM } from './index';

test.each([
  ['chat', 'CN', 'CN', false],
  ['chat', 'CN', 'DE', true],
  ['chat', 'DE', 'CN', true],
  ['chat', 'CN', '', true],
  ['groupchat', 'DE', 'CN', false],
  ['groupchat', 'CN', 'DE', true],
] satisfies [ChatType, string, string, boolean][])('a %s of somebody in %s with one of "%s" is encrypted: %s', async (type, serCountry, country, expected) => {
  const status = await new Promise((resolve) => {
    const handler = new IM.ModuleHandler({ moduleName: 'ModuleSNS', needEncrypt: true, encryptStatusCallback: resolve });
    handler.setAccountInfo({ serCountry } as AccountInfo);
    handler.initConversation(type, '5', country);
  });
  expect(status).toEqual({ id: '5', encryptStatus: expected });
});
