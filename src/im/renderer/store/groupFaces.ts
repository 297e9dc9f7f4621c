import { shallowReactive } from 'vue';
import { getDefultUrl } from '@/common/defaultPicture';
import { firstMembers } from '../people/groups/firstMembers';
import type { Session } from '../session';

/** The pictures of the members who stand for their group. */
export function groupFaces(session: () => Session) {
  const faces = shallowReactive(new Map<string, readonly string[]>());
  return {
    /** By group, as far as they have been asked for. */
    groupFaces: faces,
    async readGroupFaces(groupId: string): Promise<void> {
      const { database } = session();
      const [[group], members, users] = await Promise.all([
        database.queryGroupRow(groupId),
        database.queryMembers(groupId),
        database.queryMemberUsers(groupId),
      ]);
      const pictures = new Map(users.map(({ user_id, image_url }) => [user_id, image_url]));
      const next = firstMembers(members, group?.manager_id).map(({ user_id }) => pictures.get(user_id) || getDefultUrl(user_id));
      if (faces.get(groupId)?.join() !== next.join()) faces.set(groupId, next);
    },
  };
}

export type GroupFaces = ReturnType<typeof groupFaces>;
