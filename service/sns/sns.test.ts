/*
 * Exercises the social-network server in two settings. The first registers the plugin alone on a
 * bare fastify app and calls it with an access token, to check paging and versions of a long
 * friend list. The second starts the whole service for each test, signs in three people, and
 * checks both the replies to their posts and the notices that reach their chat and push
 * connections. Those arrive on their own time, so such checks are repeated until they hold. Opened
 * connections are collected and logged out before the service closes.
 */
import { randomUUID } from 'node:crypto';
import fastify from 'fastify';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { serviceAddresses } from '@/common/serviceAddresses';
import type { MemberNotice } from '@/platform/im/common/types';
import { IM } from '@/platform/im/renderer';
import { Person } from '../../test/support/imPerson';
import { snsClient } from '../../test/support/snsClient';
import { startService, type Service } from '../index';
import { Received } from '../received';
import { SharedRecord } from '../record';
import { testClient, type SignedIn } from '../testing';
import { Turns } from '../turns';
import { snsServer } from './index';

type Sns = Awaited<ReturnType<typeof snsClient>>;

describe('with many friends', () => {
  // The 248 friends added here join two that Lena has already, which makes the 250 expected below.
  test('the list comes in pages, then only what changed', async () => {
    const record = await SharedRecord.open();
    record.accounts.settle('DE');
    const app = fastify();
    const context = { record, received: new Received(record.database), turns: new Turns(), lineTurns: new Turns(), addresses: serviceAddresses() };
    app.register(snsServer(context), { prefix: '/sns' });
    try {
      const lena = record.accounts.find('lena')!;
      const friends = Array.from({ length: 248 }, (_, index) => {
        const friend = record.accounts.add({
          name: `p${index}`,
          nickname: `P ${index}`,
          passwordHash: '',
          country: 'DE',
        })!;
        record.friends.join(lena.id, friend.id);
        return friend.id;
      });
      // The token is issued for a session opened directly in the record, so this test needs no
      // loginSNS and sends the token in a header instead.
      const accessToken = record.sessions.issueToken(record.sessions.holder(record.sessions.open(lena.id))!);
      const list = async (body: object) => {
        const response = await app.inject({
          method: 'POST',
          url: '/sns/SNS/client/IFriend/getUserFrdInfoList?version=0111',
          headers: { 'x-accesstoken': accessToken },
          payload: { userID: lena.id, crossSite: 0, ...body },
        });
        return response.json().GetUserFrdInfoListRsp as {
          newVersion: number;
          totalNum: number;
          userFrdInfoList: { frdUID: number; state: number; remarkName: string }[];
        };
      };

      const first = await list({ oldVersion: '', fromSeq: 0 });
      expect(first).toMatchObject({ totalNum: 250, userFrdInfoList: { length: 100 } });
      const { newVersion } = first;
      // Pages start at 0, 100 and 200 and hold 100, 100 and 50 entries. The later two carry the
      // first page's newVersion, so that all three belong to one reading of the list.
      const pages = [
        first,
        await list({ oldVersion: '', fromSeq: 100, newVersion }),
        await list({ oldVersion: '', fromSeq: 200, newVersion }),
      ];
      const ids = pages.flatMap(({ userFrdInfoList }) => userFrdInfoList.map(({ frdUID }) => frdUID));
      // A Set drops duplicates, so 250 distinct ids mean that no friend was repeated on two pages
      // or left out between them.
      expect(new Set(ids).size).toBe(250);

      // Of 250 entries just the two touched here may come back: the friend who was parted from
      // with state 1, the one with a new remark with state 0.
      record.friends.part(lena.id, friends[7]!);
      record.friends.remark(lena.id, friends[8]!, 'Second');
      const next = await list({ oldVersion: newVersion, fromSeq: 0 });
      expect(next.userFrdInfoList).toMatchObject([
        { frdUID: Number(friends[7]), state: 1 },
        { frdUID: Number(friends[8]), state: 0, remarkName: 'Second' },
      ]);
      // Asking again with the version just received brings nothing, because nothing has changed in
      // between.
      expect((await list({ oldVersion: next.newVersion, fromSeq: 0 })).userFrdInfoList).toEqual([]);
      // The client's version is from a record that was lost.
      expect((await list({ oldVersion: 1_000_000, fromSeq: 0 })).totalNum).toBe(250);
    } finally {
      // This sits in a finally block so that the app and the record are closed even when an
      // expectation fails.
      await app.close();
      record.close();
    }
  });
});

describe('with the whole service', () => {
  let service: Service;
  let signedIn: Record<'lena' | 'omar' | 'mei', SignedIn>;
  let lena: Sns, omar: Sns, mei: Sns;
  let people: Person[];

  // Repeats the check every 10 ms until it passes, and gives up after 15 seconds. Use it for
  // whatever arrives over a connection, since a reply to a post doesn't mean that the notice has
  // arrived too.
  const soon = (check: () => void) => vi.waitFor(check, { timeout: 15_000, interval: 10 });

  /** Names of the notices that a person's push channel has brought. */
  const noticesOf = ({ received }: Person) =>
    received.flatMap((message) => {
      // An empty array vanishes in flatMap, so other messages leave no gap in the list of names.
      if (message.msgType !== 'push' || message.contentType !== 10) return [];
      const { uri } = JSON.parse(Buffer.from(message.content, 'base64').toString()) as { uri: string };
      const [type = '', rest = ''] = uri.split(':/');
      const content = new URLSearchParams(rest.split('?')[1]).get('msgContent')!;
      // The names are the top-level keys of msgContent: {"BlackListNotify": …} gives
      // BlackListNotify. The slice takes the type off again.
      return [type, ...Object.keys(JSON.parse(content) as object)].slice(1);
    });

  // Connects with whatever sign-in is stored under the name at that moment, so a test can replace
  // signedIn[name] first to act as a new device. The person is remembered for the logout in
  // afterEach.
  function open(name: keyof typeof signedIn, moduleName = 'ModuleSNS'): Person {
    const channel = moduleName === 'Push' ? { getCovMsgCallback: undefined, needEncrypt: false } : {};
    const person = new Person(service.address, signedIn[name], { moduleName, ...channel });
    people.push(person);
    return person;
  }

  beforeEach(async () => {
    people = [];
    // Port 0 lets the system pick a free port; the clients below take the address from the running
    // service.
    service = await startService({ port: 0 });
    const client = testClient(service.address);
    signedIn = {
      lena: await client.signIn('lena'),
      omar: await client.signIn('omar'),
      mei: await client.signIn('mei'),
    };
    [lena, omar, mei] = [
      await snsClient(service.address, signedIn.lena),
      await snsClient(service.address, signedIn.omar),
      await snsClient(service.address, signedIn.mei),
    ];
  });
  // Connections are logged out while the service still runs, and only then is it closed.
  afterEach(async () => {
    for (const person of people) person.handler.logout();
    await service.close();
  });

  // Signing out drops the session id but leaves the access token valid, so a new sign-in works.
  // Revoking ends the session behind the token, and then signing in again fails with 1002 as well.
  test('a session ends with a sign-out, and one login heals it', async () => {
    expect(await lena.post('ISNS/logoutSNS', { level: 1 })).toMatchObject({ resultCode: 0, reply: { result: 0 } });
    expect((await lena.post('IFriend/getUserSNSInfo')).resultCode).toBe(1002);
    await lena.signIn();
    expect(await lena.post('IFriend/getUserSNSInfo')).toMatchObject({
      resultCode: 0,
      reply: { userSNSInfo: { privacySetFlags: '10001' } },
    });
    service.control.accounts.revokeSessions('lena');
    expect((await lena.post('IFriend/getUserSNSInfo')).resultCode).toBe(1002);
    expect((await lena.signIn()).resultCode).toBe(1002);
  });

  // The two "constructor" rows use names that plain objects inherit: a careless lookup would find
  // Object itself under the interface name, and Object.assign as its operation.
  test.each([
    ['in another’s name', 'IFriend/getUserSNSInfo', { userID: '1' }],
    ['an unknown operation', 'IFriend/constructor', {}],
    ['an unknown interface', 'constructor/assign', {}],
    ['an id that is none', 'IFriend/delFriend', { frdUID: "1' OR 1=1" }],
    ['a group that isn’t there', 'IGroup/getGroupInfo', { grpID: '5' }],
  ])('%s is refused with a code', async (_case, operation, body) => {
    expect((await lena.post(operation, body)).resultCode).toBeGreaterThan(0);
    // No session is needed to be refused, but none of these ends it.
    expect((await lena.post('IFriend/getUserSNSInfo')).resultCode).toBe(0);
  });

  test('a request makes two people friends, and both hear of each step', async () => {
    // Any friendship between the two is ended first, so that the request starts from people who
    // have to ask.
    await omar.post('IFriend/delFriend', { frdUID: signedIn.mei.userId });
    const push = open('mei', 'Push');
    // The request waits until "next" has shown up among the frames of the push connection, so that
    // the notice finds it ready.
    await soon(() => expect(push.page.frames.join()).toContain('"next"'));
    const ask = () => omar.post('IFriend/addFriendV2', { frdUID: signedIn.mei.userId, verifyNote: 'Remember me?' });
    expect(await ask()).toMatchObject({ resultCode: 0, reply: { result: 1 } });
    await soon(() => expect(noticesOf(push)).toContain('FriendInvatationNotify'));

    const { reply: list } = await mei.post('IFriend/getFrdNotifyList');
    expect(list).toMatchObject({
      hasMore: 0,
      frdAddNotifyList: [
        { frdUID: Number(signedIn.omar.userId), notifiedSide: 1, frdAddNotes: [{ note: 'Remember me?', type: 0 }] },
      ],
    });
    // Mei was asked and saw the entry with notifiedSide 1; once she accepts, Omar, who asked, sees
    // his with notifiedSide 0 and a note of type 3.
    const answer = { frdUID: signedIn.omar.userId, reply: 1 };
    expect((await mei.post('IFriend/replyAddFrd', answer)).reply).toEqual({ result: 0 });
    await soon(() => expect(noticesOf(push)).toContain('FriendListChangeNotify'));
    expect((await omar.post('IFriend/getFrdNotifyList', { lastUpdateTime: '' })).reply).toMatchObject({
      frdAddNotifyList: [{ notifiedSide: 0, frdAddNotes: [{ type: 3 }] }],
    });
    // The whole earlier reply serves as the body of the next request, and exactly one entry comes
    // back after the answer. Asking a friend once more then gives result 5 where the first request
    // gave 1.
    expect((await mei.post('IFriend/getFrdNotifyList', list)).reply).toMatchObject({ frdAddNotifyList: [{}] });
    expect((await ask()).reply).toEqual({ result: 5 });
  });

  test('notices that were missed come with the next connection, equal ones once', async () => {
    const push = open('omar', 'Push');
    await soon(() => expect(push.page.frames.join()).toContain('"next"'));
    // The connection settles before the logout, so what follows is missed by a client that had
    // been fully connected.
    await push.settled();
    push.handler.logout();
    for (const remarkName of ['One', 'Two']) {
      await omar.post('IFriend/updateUserFrdSettings', { frdUID: signedIn.mei.userId, remarkName });
    }
    await omar.post('IFriend/addBlackList', { blkUID: signedIn.mei.userId });
    const again = open('omar', 'Push');
    // Three changes were missed, two remarks and one block, but the two remarks give equal notices
    // and count once. toEqual also fixes the order.
    await soon(() => expect(noticesOf(again)).toEqual(['FriendListChangeNotify', 'BlackListNotify']));
  });

  test('a new device hears what has happened since the person signed in there, and nothing from before', async () => {
    await omar.post('IFriend/addBlackList', { blkUID: signedIn.mei.userId });
    // The pause puts the block and the new sign-in at different milliseconds, so the block lies
    // clearly before it.
    await new Promise((resolve) => setTimeout(resolve, 5));
    signedIn.omar = await testClient(service.address).signIn('omar');
    // The omar client was made with the earlier sign-in and still uses it; only the push
    // connection below belongs to the new device.
    await omar.post('IFriend/updateUserFrdSettings', { frdUID: signedIn.mei.userId, remarkName: 'One' });
    const push = open('omar', 'Push');
    await soon(() => expect(noticesOf(push)).toEqual(['FriendListChangeNotify']));
  });

  // Lena creates the group and so manages it. The steps build on each other: Mei is refused,
  // invited, heard and removed, and at last the group passes to Omar, who dismisses it.
  test('a group’s chat tells its members what happens to it', async () => {
    const chats = { lena: open('lena'), omar: open('omar'), mei: open('mei') };
    const { reply } = await lena.post('IGroup/createGroup', {
      grpName: 'Choir',
      grpTags: 5,
      grpImgUrl: 'http://elsewhere.example/picture',
      userList: [signedIn.omar.userId, '42'],
    });
    // Nobody has the id 42, so it comes back among the failures, as a number although it was sent
    // as text, while the group is created all the same.
    expect(reply).toMatchObject({ result: 0, failUserList: [42] });
    const grpID = String(reply.grpID);
    // Nobody passes it off as a team, or makes the others fetch a picture.
    expect((await omar.post('IGroup/getGroupInfo', { grpID })).reply).toMatchObject({ groupInfo: { grpTags: 0, image_url: '' } });
    // Shortens notices to their op and a name. Group and member notices number their ops
    // separately: "2 Band" is the renaming, "2 Mei Rivers" her removal.
    const nickIds = (person: Person) =>
      person.received.flatMap((message) => {
        if (message.msgType === 'notify-groupinfo') return [`${message.op} ${message.groupName}`];
        if (message.msgType !== 'notify-groupmember') return [];
        return [`${message.content.op} ${message.content.userList.map(({ nickName }) => nickName).join()}`];
      });
    await soon(() => expect(nickIds(chats.omar)).toEqual(['0 Omar Fields']));

    const refused = chats.mei.send('let me in', grpID, 'groupchat');
    // Mei isn't a member yet, and her message is acknowledged with 2 instead of being passed on to
    // the others.
    await soon(() => expect(chats.mei.acknowledged.get(refused)).toBe(2));
    expect((await omar.post('IGroup/inviteToJoinGrp', { grpID, userList: [signedIn.mei.userId] })).reply).toMatchObject(
      { result: 0 },
    );
    await soon(() => expect(nickIds(chats.mei)).toEqual(['3 Mei Rivers']));
    const id = chats.mei.send('hello all', grpID, 'groupchat');
    await soon(() => expect([chats.lena.texts, chats.omar.texts]).toEqual([['hello all'], ['hello all']]));
    expect(chats.omar.received.at(-1)).toMatchObject({
      sender: `${grpID}/${signedIn.mei.userId}`,
      receiver: grpID,
      msgId: id,
    });

    // Besides the sender, the manager can take a message back.
    const { seq } = chats.lena.received.at(-1)!;
    // Omar tries first, being neither the sender nor the manager. The retraction that arrives
    // bears Lena's id, and the check of Mei's texts at the end shows that there was just one.
    for (const person of [chats.omar, chats.lena]) {
      person.handler.retractMsg(new IM.SNSRetractMessage({ id, to: grpID, type: 'groupchat', seq }));
    }
    await soon(() =>
      expect(chats.omar.received.at(-1)).toMatchObject({
        action: 'retract',
        sender: `${grpID}/${signedIn.lena.userId}`,
      }),
    );
    expect(chats.lena.texts).toEqual(['hello all']);

    // An ordinary member can't remove anybody; the same request from Lena succeeds two lines on.
    expect((await omar.post('IGroup/delGrpMember', { grpID, userList: [signedIn.mei.userId] })).resultCode).not.toBe(0);
    await omar.post('IGroup/updateGroupInfo', { grpID, grpName: 'Band' });
    await lena.post('IGroup/delGrpMember', { grpID, userList: [signedIn.mei.userId] });
    // The slice skips the notice of her own joining. Mei still hears of her removal, but nothing
    // sent afterwards.
    await soon(() => expect(nickIds(chats.mei).slice(1)).toEqual(['2 Band', '2 Mei Rivers']));
    chats.lena.send('without mei', grpID, 'groupchat');
    await soon(() => expect(chats.omar.texts.at(-1)).toBe('without mei'));
    expect((await mei.post('IGroup/getGrpMemberList', { grpID, oldVersion: '' })).resultCode).not.toBe(0);

    // A manager can't leave the group without one: quitting is refused until Omar has taken over.
    expect((await lena.post('IGroup/quitGroup', { grpID })).resultCode).not.toBe(0);
    expect((await lena.post('IGroup/transferGroup', { grpID, dstUID: signedIn.omar.userId })).resultCode).toBe(0);
    expect((await lena.post('IGroup/quitGroup', { grpID })).resultCode).toBe(0);
    await omar.post('IGroup/DismissGroup', { grpID });
    expect((await omar.post('IGroup/findGroup', { grpID })).resultCode).toBe(1008);
    await soon(() => expect(nickIds(chats.omar).slice(-3)).toEqual(['3 Band', '6 Lena Brook', '1 Band']));
    // Her single text is the retraction of her own message, so "without mei" never reached her.
    expect(chats.mei.texts).toEqual([`-${id}`]);
    // The group stays in Mei's list with state 1 after she was removed, which lets a client learn
    // that it is gone for her.
    expect((await mei.post('IGroup/GetUserGrpList', { oldVersion: '' })).reply).toMatchObject({
      userGroupList: expect.arrayContaining([expect.objectContaining({ grpID: Number(grpID), state: 1 })]),
    });
  });

  describe('somebody who is to join a group', () => {
    let grpID: string;
    let chat: Person;
    beforeEach(async () => {
      // Omar's chat is opened before the group exists, so the notice of its creation is sure to
      // come. Waiting for it below keeps it from being mistaken for a later one by the checks of
      // the last message.
      chat = open('omar');
      const { reply } = await lena.post('IGroup/createGroup', { grpName: 'Choir', userList: [signedIn.omar.userId] });
      grpID = String(reply.grpID);
      await soon(() => expect(chat.received).toHaveLength(1));
    });

    const id = (name: keyof typeof signedIn) => Number(signedIn[name].userId);
    const waiting = async (sns: Sns, body = {}) =>
      (await sns.post('IGroup/getGrpNotifyList', body)).reply.groupNotifyList as Record<string, unknown>[];
    const needApproval = () => lena.post('IGroup/updateGroupInfo', { grpID, invitationNeedApproval: 1 });
    const bring = async (sns: Sns, inviteNote = '') =>
      (await sns.post('IGroup/inviteToJoinGrp', { grpID, userList: [id('mei')], inviteNote })).reply;
    // applyUserID is the person who brought somebody and chgUserID the one who is to join; the
    // request comes from Lena, who manages the group.
    const approve = (applyUserID: number, chgUserID: number | '') =>
      lena.post('IGroup/approveGrpApply', { grpID, applyUserID, chgUserID });
    /** How the group's chat tells of the new member. */
    const joined = () =>
      soon(() => expect(chat.received.at(-1)).toMatchObject({ msgType: 'notify-groupmember', content: { userList: [{ nickId: String(id('mei')) }] } }));
    const lastNotice = () => (chat.received.at(-1) as MemberNotice).content;

    test('waits for the manager, who was told who brings them and why', async () => {
      const push = open('lena', 'Push');
      await soon(() => expect(push.page.frames.join()).toContain('"next"'));
      await needApproval();
      expect(await bring(omar, 'Sings well')).toEqual({ result: 1, failUserList: [] });
      await soon(() => expect(noticesOf(push)).toContain('GroupInvatationNotify'));
      // The rest pattern catches further entries, and its comparison with an empty array shows
      // that there is exactly one request.
      const [request, ...others] = await waiting(lena);
      expect([request, others]).toMatchObject([{ action: 23, initiatorUID: id('omar'), chgUserID: id('mei'), inviteNote: 'Sings well' }, []]);
      expect(request).not.toHaveProperty('addType');
      // The request is hidden when Lena asks with another rCY, and Mei, who is the one being
      // brought, has nothing to decide.
      expect([await waiting(lena, { rCY: 'CN' }), await waiting(mei)]).toEqual([[], []]);
      expect((await omar.post('IGroup/approveGrpApply', { grpID, applyUserID: id('omar'), chgUserID: id('mei') })).resultCode).not.toBe(0);
      expect((await approve(id('omar'), id('mei'))).reply).toEqual({ result: 0 });
      await joined();
      expect(lastNotice()).toMatchObject({ op: '14', userList: [{ data: `{'inviter':${id('omar')}}` }] });
      expect(await waiting(lena)).toEqual([]);
    });

    test('comes with the code or a link, at once where nobody has to agree', async () => {
      service.control.sns.joinGroup('mei', grpID);
      await joined();
      expect(lastNotice()).toMatchObject({ op: '5', operatorId: String(id('mei')) });
      // Mei leaves again so that she can join a second time, now with approval switched on.
      await mei.post('IGroup/quitGroup', { grpID });
      await needApproval();
      service.control.sns.joinGroup('mei', grpID);
      expect(await waiting(lena)).toMatchObject([{ action: 20, addType: 0, initiatorUID: id('mei'), chgUserID: id('mei') }]);
      // The third argument names who shared the link. Without it Mei is her own initiator, with
      // action 20 and addType 0; with it Omar is, with action 23 and addType 2.
      service.control.sns.joinGroup('mei', grpID, 'omar');
      // The later request comes first. Deleting it must leave the earlier one untouched.
      const [shared, byCode] = await waiting(lena);
      expect(shared).toMatchObject({ action: 23, addType: 2, initiatorUID: id('omar'), chgUserID: id('mei') });
      await lena.post('IGroup/delGrpNotifyList', { delGroupNotifyList: [shared] });
      expect(await waiting(lena)).toEqual([byCode]);
      expect((await mei.post('IGroup/applyForJoinGrp', { grpID, addType: 3 })).resultCode).not.toBe(0);
    });

    test('agrees first where the group is large, within a week', async () => {
      // Lena and Omar already fill the free size of two, so a third person has to agree even
      // though the manager herself invites.
      service.control.sns.setFreeSize(2);
      const find = async () => (await mei.post('IGroup/findGroup', { grpID })).reply.group;
      // Mei can't find the group until she has been invited, and then can see what she is to agree
      // to.
      expect(await find()).toBeUndefined();
      expect(await bring(lena)).toMatchObject({ result: 1 });
      expect(await find()).toMatchObject({ grpName: 'Choir' });
      expect(await waiting(mei)).toMatchObject([{ action: 19, initiatorUID: id('lena') }]);
      const agree = () => mei.post('IGroup/agreeToJoinGrp', { grpID });
      // Without fake timers, setSystemTime changes the date alone, so connections and waits go on
      // working. Eight days are more than the week allowed, and once the clock is back the same
      // invitation still holds.
      vi.setSystemTime(Date.now() + 8 * 24 * 60 * 60 * 1000);
      expect((await agree()).resultCode).not.toBe(0);
      vi.useRealTimers();
      expect((await agree()).resultCode).toBe(0);
      await joined();
      expect(lastNotice()).toMatchObject({ op: '3', operatorId: String(id('lena')) });
      expect((await agree()).resultCode).toBe(1009);
    });
  });

  test('who has no phone number has to set one first', async () => {
    service.control.sns.takePhone('lena');
    expect((await lena.post('IGroup/createGroup', { grpName: 'Choir' })).resultCode).toBe(1030);
    // The second argument false gives the phone number back, and the same request then succeeds.
    service.control.sns.takePhone('lena', false);
    expect((await lena.post('IGroup/createGroup', { grpName: 'Choir' })).resultCode).toBe(0);
  });

  test('people are found by name and id, unless they don’t want to', async () => {
    const find = (findContent: string, findType = 0) =>
      omar.post('ISNS/FindUserV2', { findContent, findType, acctType: 2 });
    expect((await find('LENA')).reply).toMatchObject({
      findUserInfo: [{ userID: Number(signedIn.lena.userId), needVerify: 1 }],
    });
    // The flag at index 4 is now 0, so the search by name fails for Omar, while the search by id
    // (findType 2) doesn't look at the flags.
    await lena.post('IFriend/updateUserSNSInfo', { privacySetFlags: '10000000' });
    expect((await find('lena')).resultCode).not.toBe(0);
    expect((await find(signedIn.lena.userId, 2)).resultCode).toBe(0);
    expect((await find(randomUUID())).resultCode).not.toBe(0);
  });
});
