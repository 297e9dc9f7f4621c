import { afterAll, beforeAll, expect, test } from 'vitest';
import { socialWorld } from '../../testing';

let world: Awaited<ReturnType<typeof socialWorld>>;
beforeAll(async () => void (world = await socialWorld()));
afterAll(() => world.close());

test('names and pictures are found by id, and a picture is fetched once', async () => {
  const { addresses, asked, database, me, social, store } = world;
  const getHeadInfo = (id: string, type = 1) => social.headInfo.getHeadInfo(id, type);
  const picture = `${addresses.SNS}/picture`;
  const data = `data:image/jpeg;base64,${btoa('picture')}`;
  await database.saveUser({ userId: '21', nickName: 'Ada', imageUrl: picture });
  await database.saveUser({
    userId: '22',
    nickName: 'Bo',
    remarkName: 'Bobby',
    imageUrl: picture,
    imageUrlDownload: 'undefined',
  });
  await database.saveUser({ userId: '27', nickName: 'Cy', imageUrl: `${addresses.SNS}/missing` });
  await database.saveGroup({ grpID: '5', grpName: 'Team', grpImgUrl: picture, userList: [] });

  const both = await Promise.all([getHeadInfo('21'), getHeadInfo('21')]);
  expect(both).toEqual(Array(2).fill({ name: 'Ada', img_url: picture }));
  expect(asked('/sns/picture')).toHaveLength(1);
  store.updateUserByIdList({});
  expect(await getHeadInfo('21')).toEqual({ name: 'Ada', img_url: data });
  expect(await getHeadInfo('22')).toEqual({ name: 'Bobby', img_url: picture });
  expect(await getHeadInfo('27')).toEqual({ name: 'Cy', img_url: 'static/img/ic_tx2@2x.png' });
  expect(await getHeadInfo('31')).toEqual({ name: '', img_url: 'static/img/ic_tx3@2x.png' });
  expect(await getHeadInfo('undefined')).toEqual({ name: '', img_url: '' });
  expect(await getHeadInfo(me.id)).toMatchObject({ name: 'me' });
  expect([await getHeadInfo('5', 2), await getHeadInfo('5', 2)]).toMatchObject([
    { img_url: picture },
    { name: 'Team', img_url: data },
  ]);
  expect(await getHeadInfo('6', 2)).toEqual({ name: '', img_url: 'static/icons/team_icon.png' });

  store.updateUserByIdList({});
  await social.headInfo.initCatchList();
  expect(store.userByIdList).toEqual({ 21: { img: data, name: 'Ada' }, 22: { img: data, name: 'Bobby' } });
});

test("somebody to add is found by account, or by the id of a known user on the user's own site", async () => {
  const { add, asked, database, forget, social } = world;
  const { id } = add('nia@mail.example', 'BR');
  await social.sns.login();
  forget();
  const find = (text: string) => social.userSearch.findUserByAccount(text);
  expect(await find('   ')).toMatchObject({ code: 401, msg: 'Enter a phone number, email address, or QUANDOR ID first.' });
  expect(asked('ISNS/FindUserV2')).toEqual([]);
  expect(await find('nia@mail.example')).toMatchObject({ code: 200, info: { userID: Number(id) } });
  expect(await find('0049123')).toMatchObject({ code: 403, msg: 'User does not exist' });
  await database.saveUser({ userId: id, siteId: 5 });
  expect(await find(id)).toMatchObject({ code: 200 });
  const kinds = asked('ISNS/FindUserV2').map(({ acctType, findType, rCY }) => [acctType, findType, rCY]);
  expect(kinds).toEqual([
    [1, 0, undefined],
    [0, 0, undefined],
    [2, 2, 'SG'],
  ]);

  forget();
  expect(await social.contact.findUser('nia@mail.example ')).toMatchObject({ userInfo: { userID: id, siteID: 5 } });
  expect(asked('ISNS/FindUserV2').map(({ rCY }) => rCY)).toEqual([undefined, 'BR']);
  expect(await social.contact.findUser('+49 123 45')).toEqual({ errInfo: 'IM_MODULE.OV_Message_UserNotExist' });
  expect(asked('ISNS/FindUserV2').at(-1)).toMatchObject({ findContent: '0049 123 45', acctType: 0 });
});

test('invitations count for seven days', async () => {
  const { database, social, store } = world;
  const ago = (days: number) => String(Date.now() - days * 86_400_000);
  for (const [frdId, days] of [
    ['1', 1],
    ['2', 6],
    ['3', 8],
  ] as const) {
    await database.saveFriendNotify({ frdId, type: 0, newlyRecievedNotify: 0, sendTime: ago(days) });
  }
  await database.saveGroupNotifies(
    [19, 20].map((type) => ({ type, groupId: type, newlyRecievedNotify: 0, sendTime: ago(1) })),
  );
  await social.friendNotify.getUnreadNum();
  expect([store.unreadFrdInviteNumber, store.unReadTeamInviteNumber]).toEqual([3, 1]);
});
