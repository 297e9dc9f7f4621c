import { CreateTeamErrorCode, DISPLAY_AT, NOTICE_ACTION, SENSITIVE_CONTENT, TeamServiceType } from '@/team/common/constants';
import { wrongRequest, type Call, type Method } from '../clientApi/call';
import { hasRefusedCharacters, saysRefusedWords } from '../clientApi/nickname';
import { pageLanguage, textsIn } from '../langs';
import { onlyOnce } from '../onlyOnce';
import type { Group } from '../record/groups';
import { Refusal } from '../refusal';
import type { TeamSpace } from './teamSpace';

const { GROUP_PUBLIC, GROUP_VOTING, NEED_ACK_FLAG } = TeamServiceType;

const MOST_TEAMS = 50;
const LONGEST_NAME = 100;
const LONGEST_NOTICE = 1000;
/** Seconds after which a client asks again what is new. */
const EXPIRES_IN = 300;

/** The services that groups have, each with the name of its text and icon. */
const KINDS = { [GROUP_PUBLIC]: 'notice', [GROUP_VOTING]: 'vote' } as const;

/** The group, of which the user is a member. */
function groupOf(call: Call): { group: Group; userId: string } {
  const { id: userId } = call.account();
  const { groups } = call.context.record;
  const group = groups.get(call.text('groupId'));
  if (!group || !groups.hasMember(group.id, userId)) throw wrongRequest('No such group for this user');
  return { group, userId };
}

/** The group, which the user manages. */
function ownGroup(call: Call): Group {
  const { group, userId } = groupOf(call);
  if (group.managerId !== userId) throw wrongRequest('Somebody else manages the group');
  return group;
}

function describe(call: Call, groupId: string, appId: keyof typeof KINDS, displayAt: number) {
  const { locale } = call.sign();
  const { WEB } = call.context.addresses;
  const kind = KINDS[appId];
  const uri = appId === GROUP_VOTING ? `${WEB}/voting?language=${encodeURIComponent(locale)}#/list?groupId=${groupId}` : '';
  return {
    appId,
    id: appId,
    name: textsIn(pageLanguage(locale))[`groupService.${kind}`],
    icon: `${WEB}/team/${kind}.svg`,
    displayAt,
    isAdmin: 0,
    isGlobal: 1,
    platformUri: { pc: { uri } },
    sites: '1,5,7,8',
    visible: 0,
  };
}

/** What the client API knows of teams and of the services beside a group's chat. */
export function teamMethods(space: TeamSpace): Record<string, Method> {
  function writeNotice(call: Call, content: string): object {
    const { id } = ownGroup(call);
    if (content.length > LONGEST_NOTICE) throw wrongRequest('The notice is too long');
    if (saysRefusedWords(content)) throw new Refusal(SENSITIVE_CONTENT, 'The notice has refused words');
    space.setNotice(id, content);
    return {};
  }

  return {
    'client.createTeam': onlyOnce((call) => {
      const { userId } = call;
      const name = call.text('groupName');
      if (!name.trim() || name.length > LONGEST_NAME) throw wrongRequest('The name is missing or too long');
      if (hasRefusedCharacters(name)) throw new Refusal(CreateTeamErrorCode.CONTAINS_ILLEGAL_CHARACTERS, 'Refused characters');
      if (saysRefusedWords(name)) throw new Refusal(CreateTeamErrorCode.NAME_RESTRICTED, 'Refused words');
      if (space.countOwn(userId) >= MOST_TEAMS) throw new Refusal(CreateTeamErrorCode.CREATE_TEAM_GROUP_UPPER_LIMIT, 'Too many teams');
      const { id, created } = space.createTeam(name, userId);
      return { teamId: id, groupId: id, createTime: created };
    }),

    'client.syncTeam'(call) {
      space.addServices(ownGroup(call).id);
      return {};
    },

    'client.teamInfo'(call) {
      const { group } = groupOf(call);
      const places = [DISPLAY_AT.SETTINGS, DISPLAY_AT.PLUS_PANEL];
      const services = [GROUP_PUBLIC, GROUP_VOTING].flatMap((appId) => places.map((place) => describe(call, group.id, appId, place)));
      return { services: space.hasServices(group) ? services : [] };
    },

    'client.teamServicesTodo'(call) {
      const { group, userId } = groupOf(call);
      const notice = space.notice(group.id);
      const services = [
        ...(notice
          ? [{ ...describe(call, group.id, GROUP_PUBLIC, DISPLAY_AT.SETTINGS), todoInfo: { todoId: notice.id, needAck: 0, contentKey: '' } }]
          : []),
        ...space.newVotes(group.id, userId).map(({ id, question }) => ({
          ...describe(call, group.id, GROUP_VOTING, DISPLAY_AT.DETAIL),
          name: question,
          todoInfo: { todoId: id, needAck: NEED_ACK_FLAG, contentKey: id },
        })),
      ];
      return { services, expiresIn: EXPIRES_IN };
    },

    'client.teamServicesTodoAck'(call) {
      const { group, userId } = groupOf(call);
      const vote = space.vote(call.text('todoId'), userId);
      if (vote?.groupId !== group.id) throw wrongRequest('The group has no such vote');
      space.open(vote.id, userId);
      return {};
    },

    'client.getGroupTodo': (call) => space.notice(groupOf(call).group.id) ?? {},
    'client.createGroupTodo': (call) => writeNotice(call, call.text('content').trim() && call.text('content')),
    'client.updateGroupTodo': (call) => writeNotice(call, Number(call.text('action')) === NOTICE_ACTION.CLEAR ? '' : call.text('content')),
  };
}
