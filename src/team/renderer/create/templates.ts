import { scopedLogger } from '@/framework/renderer';
import { requestDeskData } from '@/renderer/deskData';
import { TeamServiceType, TEMPLATES_LAYOUT } from '../../common/constants';
import { useTeamStore } from '../store';
import { fetchCsrfToken, teamRequest } from '../teamRequest';

/** One kind of group that the person can make. */
export interface TeamTemplateCard {
  /** One of `TeamServiceType`. */
  id: number;
  appId: string;
  icon: string;
  title: string;
  subTitle?: string;
}

export interface Templates {
  normal: readonly TeamTemplateCard[];
  /** Teams, and for tutors classes. */
  scene: readonly TeamTemplateCard[];
}

interface Teacher {
  result: { resultCode: number };
  approveStatus: number;
  enableStatus: number;
  organizations?: { orgId: string; orgName: string }[];
}

const { NRMAL_GROUP_TEMPLATE_ID, TEAM_GROUP_TEMPLATE_ID } = TeamServiceType;

const log = scopedLogger('createGroup', 'team');

/** What the service offers; nothing where it can't be had. */
export async function readCards(): Promise<readonly TeamTemplateCard[] | undefined> {
  const layouts = await requestDeskData('team').catch(() => undefined);
  const cards = layouts?.find(({ layoutId }) => Number(layoutId) === TEMPLATES_LAYOUT)?.dataList as TeamTemplateCard[] | undefined;
  return cards?.length ? cards : undefined;
}

/** Asks who the person is: classes are for tutors. */
export async function templatesFor(cards: readonly TeamTemplateCard[]): Promise<Templates> {
  const [, isTutor] = await Promise.all([fetchCsrfToken(), readTutor()]);
  const scene = cards.filter(({ id }) => id !== NRMAL_GROUP_TEMPLATE_ID);
  return {
    normal: cards.filter(({ id }) => id === NRMAL_GROUP_TEMPLATE_ID),
    scene: isTutor ? scene : scene.filter(({ id }) => id === TEAM_GROUP_TEMPLATE_ID),
  };
}

/** Whether the person may teach now; for them the store has their organisations then. */
async function readTutor(): Promise<boolean> {
  try {
    const request = () => teamRequest.get<Teacher | undefined>('/edu/edge/ecocs/v1/teacher');
    // One lost answer must not take the classes from a tutor.
    const { data } = await request().catch(request);
    if (data?.result.resultCode !== 0 || data.approveStatus !== 1 || data.enableStatus !== 1) return false;
    useTeamStore().organizationInfo = data.organizations ?? [];
    return true;
  } catch (error) {
    log.error('Nothing is known of the person as a tutor:', error);
    return false;
  }
}
