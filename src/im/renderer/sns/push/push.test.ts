/*
 * Checks pushes at two levels: how one message is decoded, and how a change in the world's friend
 * record reaches the store's lists without the test asking for it. The second test signs in, then
 * expires the token and cuts the connection before it changes the record again.
 */
import { expect, test, vi } from 'vitest';
import { RZP_SERVICE, useRoutes } from '@/common/rzpUtil';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import { MessagingPage } from '../../../../../test/support/imPerson';
import { socialWorld } from '../../../testing';
import { parsePushMessage } from './parser';

const encoded = (uri: string) => Buffer.from(JSON.stringify({ uri })).toString('base64');

// In the first row the type ends at the first ":/", so the path keeps its own leading slash, and
// "a%3A%2Fb%3F" comes back as "a:/b?". Another content type, bad base64 and JSON without a uri
// each give an empty record.
test.each([
  [
    10,
    encoded('api://TeamService/IGroupTodo/notifyGroupTodoRefresh?groupId=7&note=a%3A%2Fb%3F'),
    {
      type: 'api',
      path: '/TeamService/IGroupTodo/notifyGroupTodoRefresh',
      params: { groupId: '7', note: 'a:/b?' },
    },
  ],
  [9, encoded('api:/x'), {}],
  [10, 'no base64', {}],
  [10, Buffer.from('{}').toString('base64'), {}],
])('a push of content type %i is read', (contentType, content, push) => {
  expect(parsePushMessage({ contentType, content })).toEqual(push);
});

test('a friend who is made elsewhere shows here by itself, also after the computer has slept for hours', async () => {
  fixSysConfig({ oauthLoginUrl: 'none', rzpBase: { appNameMap: { OrvanePC: 'OrvanePC' } } } as unknown as SysConfig);
  const { account, add, addresses, close, me, record, social, store } = await socialWorld();
  const page = new MessagingPage();
  useRoutes({
    countryOrAreaGroups: [],
    services: [{ name: RZP_SERVICE.IM, routeBy: 'unconditional', servings: [{ addresses }] }],
  });
  try {
    await social.login();
    const { id } = add('Nia');
    record.friends.join(id, me.id);
    // The callback runs anew on each poll, so the remark is repeated until one is heard.
    await vi.waitFor(
      () => {
        // A device that is new to the channel hears only what comes after its first question.
        record.friends.remark(me.id, id, 'Nina');
        expect(store.conversationListSpec).toMatchObject([{ userId: id, msgUnreadNum: 1 }]);
      },
      { timeout: 10_000 },
    );
    expect(store.contactList).toMatchObject([{ frdUID: id }]);

    record.sessions.expireTokens(me.id);
    page.cut();
    // The refusal has to be seen first, so that the recovery below is owed to the new token.
    await vi.waitFor(() => expect(page.frames.join()).toContain('"refused":4'), { timeout: 10_000 });
    const accessToken = record.sessions.issueToken(record.sessions.holder(record.sessions.open(me.id))!);
    account.setAccountInfo({ accessToken });
    await social.setAccessToken(accessToken);
    record.friends.part(me.id, id);
    await vi.waitFor(() => expect(store.contactList).toEqual([]), { timeout: 10_000 });
  } finally {
    await close();
  }
});
