import { TeamServiceType, TEMPLATES_LAYOUT } from '@/team/common/constants';
import type { ServiceAddresses } from '../addresses';
import type { PageLanguage } from '../pages/page';

const { CLASS_GROUP_TEMPLATE_ID, NRMAL_GROUP_TEMPLATE_ID, TEAM_GROUP_TEMPLATE_ID } = TeamServiceType;

const TEMPLATES = [
  { id: NRMAL_GROUP_TEMPLATE_ID, icon: 'chat' },
  { id: TEAM_GROUP_TEMPLATE_ID, icon: 'team' },
  { id: CLASS_GROUP_TEMPLATE_ID, icon: 'class' },
] as const;

type Texts = Record<(typeof TEMPLATES)[number]['icon'], [title: string, subTitle: string]>;

const TEXTS: Record<PageLanguage, Texts> = {
  en: {
    chat: ['Chat group', ''],
    team: ['Team', 'Work on something together'],
    class: ['Class', 'Teach and learn together'],
  },
  zh: { chat: ['普通群', ''], team: ['团队', '一起协作办公'], class: ['班级', '一起教学互动'] },
  ar: {
    chat: ['مجموعة دردشة', ''],
    team: ['فريق', 'العمل معًا على شيء ما'],
    class: ['فصل', 'التعليم والتعلم معًا'],
  },
};

/** The kinds of groups that people can make, as the client lays them out. */
export const templateLayout = ({ WEB }: ServiceAddresses, language: PageLanguage) => ({
  layoutName: 'teamtemplates',
  layoutId: TEMPLATES_LAYOUT,
  dataList: TEMPLATES.map(({ id, icon }) => {
    const [title, subTitle] = TEXTS[language][icon];
    return { id, appId: String(id), icon: `${WEB}/team/${icon}.svg`, title, subTitle };
  }),
});
