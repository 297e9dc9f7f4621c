import type { SnsClient } from '../../sns/client';
import type { SnsReplies } from '@/common/socialNetwork';
import type { SocialParts } from '../parts';
import type { GroupSync } from './groupSync';

/** The place in the user's settings of a group that says whether the user keeps it. */
const KEPT = 3;

/** What the user has chosen for each group, which nobody else sees. */
export class GroupSettings {
  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'database'>,
    private readonly groups: GroupSync,
  ) {}

  /** Puts a chat group among those that the user keeps, or takes it out. False when the server doesn't do it. */
  async keepGroup(grpID: string, isKept: boolean): Promise<boolean> {
    const settings = await this.sns.ask('IGroup/getUserGrpSettings', { grpID });
    // The other settings would be lost.
    if (!settings) return false;
    const { setFlags = '1000' } = settings;
    const flags = setFlags.slice(0, KEPT) + (isKept ? '1' : '0') + setFlags.slice(KEPT + 1);
    if (!(await this.sns.ask('IGroup/updateUserGrpSettings', { grpID, setFlags: flags }))) return false;
    await this.parts.database.setSaveToGroupMode(grpID, isKept ? 1 : 0);
    await this.groups.showStored();
    return true;
  }

  /* Nothing calls these two yet. */

  async getUserGrpSettings(grpID: string): Promise<SnsReplies['IGroup/getUserGrpSettings']> {
    return (await this.sns.ask('IGroup/getUserGrpSettings', { grpID })) ?? {};
  }

  async updateUserGrpSettings(settings: {
    grpID: string;
    setFlags?: string;
    stickFlag?: number;
  }): Promise<SnsReplies['IGroup/updateUserGrpSettings']> {
    return (await this.sns.ask('IGroup/updateUserGrpSettings', settings)) ?? {};
  }
}
