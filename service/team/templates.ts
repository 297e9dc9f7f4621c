import type { ServiceAddresses } from '@/common/serviceAddresses';
import type { LanguageCode } from '@/langs/languageList';
import { TeamServiceType, TEMPLATES_LAYOUT } from '@/team/common/constants';
import { groupIn } from '../langs';

const { CLASS_GROUP_TEMPLATE_ID, NRMAL_GROUP_TEMPLATE_ID, TEAM_GROUP_TEMPLATE_ID } = TeamServiceType;

const TEMPLATES = [
  { id: NRMAL_GROUP_TEMPLATE_ID, icon: 'chat' },
  { id: TEAM_GROUP_TEMPLATE_ID, icon: 'team' },
  { id: CLASS_GROUP_TEMPLATE_ID, icon: 'class' },
] as const;

/** The kinds of groups that people can make, as the client lays them out. */
export const templateLayout = ({ WEB }: ServiceAddresses, language: LanguageCode) => ({
  layoutName: 'teamtemplates',
  layoutId: TEMPLATES_LAYOUT,
  dataList: TEMPLATES.map(({ id, icon }) => {
    const texts: Record<string, string> = groupIn(language, 'groupKind');
    return { id, appId: String(id), icon: `${WEB}/team/${icon}.svg`, title: texts[icon], subTitle: texts[`${icon}Hint`] ?? '' };
  }),
});
