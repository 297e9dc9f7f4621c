import { afterAll, beforeAll, expect, test } from 'vitest';
import { startService, type Service } from '../index';
import { testClient, type SignedIn } from '../testing';

let service: Service;
let groupId: string;
let lena: Person;
let omar: Person;
let mei: Person;

type Person = Awaited<ReturnType<typeof person>>;

async function person(name: string) {
  const client = testClient(service.address);
  const { authorization, userId }: SignedIn = await client.signIn(name);
  const sign = await client.sign();
  const ask = (method: string, fields: Record<string, string> = {}) => client.api(`client.${method}`, { authorization, sign, groupId, ...fields });
  const vote = async (path: string, question: object) => {
    const body = JSON.stringify({ authorization: JSON.parse(authorization), ...question });
    const answer = await fetch(`${client.addresses.WEB}/voting/${path}`, { method: 'POST', headers: { 'content-type': 'application/json' }, body });
    return { status: answer.status, body: (await answer.json()) as { id: string; counts: number[]; chosen: number | null } };
  };
  /** The bubbles above the group's chat. */
  const news = async () => ((await ask('teamServicesTodo')).services as { name: string }[]).map(({ name }) => name);
  return { userId, ask, vote, news };
}

beforeAll(async () => {
  service = await startService({ port: 0 });
  [lena, omar, mei] = [await person('lena'), await person('omar'), await person('mei')];
  const reply = await lena.ask('createTeam', { groupName: 'Garden', templateId: '1003' });
  groupId = reply.groupId as string;
  service.control.sns.joinGroup('omar', groupId);
});
afterAll(() => service.close());

test.each([
  ['<b>', 874647824],
  ['Official', 874647829],
  [' ', 70005001],
])('nobody makes a team called "%s"', async (groupName, code) => {
  expect(await lena.ask('createTeam', { groupName })).toMatchObject({ rtnCode: code });
});

test('one notice a group, which its manager writes and every member reads', async () => {
  expect(await lena.ask('createGroupTodo', { content: 'Bring\nboots' })).toMatchObject({ rtnCode: 0 });
  expect(await omar.ask('getGroupTodo')).toMatchObject({ rtnCode: 0, content: 'Bring\nboots' });
  expect(await omar.news()).toEqual(['Group notice']);
  expect(await omar.ask('updateGroupTodo', { content: 'x', action: '1' })).toMatchObject({ rtnCode: 70005001 });
  expect(await mei.ask('getGroupTodo')).toMatchObject({ rtnCode: 70005001 });
  expect(await lena.ask('updateGroupTodo', { content: 'From the moderator', action: '1' })).toMatchObject({ rtnCode: 874644468 });
  await lena.ask('updateGroupTodo', { content: 'x', action: '2' });
  await lena.ask('createGroupTodo', { content: ' \n' });
  expect([await omar.ask('getGroupTodo'), await omar.news()]).toEqual([{ rtnCode: 0, rtnDesc: 'success' }, []]);
});

test('members hear of a vote until they have opened it, and vote once', async () => {
  const { body } = await omar.vote('start', { groupId, question: 'When?', answers: ['Today', 'Tomorrow'] });
  expect([await lena.news(), await omar.news()]).toEqual([['When?'], []]);
  await lena.ask('teamServicesTodoAck', { todoId: body.id, serviceId: '1012' });
  expect(await lena.news()).toEqual([]);
  await lena.vote('vote', { id: body.id, answer: 1 });
  expect((await lena.vote('vote', { id: body.id, answer: 0 })).body).toMatchObject({ counts: [0, 1], chosen: 1 });
  expect((await omar.vote('detail', { id: body.id })).body).toMatchObject({ counts: [0, 1], chosen: null });
  expect((await mei.vote('vote', { id: body.id, answer: 0 })).status).toBe(403);
  expect((await mei.vote('start', { groupId, question: 'Who?', answers: ['I', 'You'] })).status).toBe(403);
  expect((await lena.vote('start', { groupId, question: 'Who?', answers: ['I', ' '] })).status).toBe(400);
});
