import { tokenFirst } from '@/common/login/endpoints';
import { ACCOUNT } from '@/framework/common/account';
import { injector, scopedLogger, stateStore } from '@/framework/renderer';
import { createHttpClient } from '@/framework/renderer/http';
import { signService } from './login/services';

/** One part of the desk, or of the team templates, as the service lays them out. */
export interface DeskLayoutCard {
  layoutName: string;
  /** The card's variant. */
  layoutId: number | string;
  dataList?: { list?: unknown[] }[];
}

const log = scopedLogger('desk');
const clientApi = createHttpClient({ timeout: 15_000 });

/** The desk's cards, or those with the templates for teams. Nothing where the service gives none; fails without a request signature. */
export async function requestDeskData(kind?: 'team'): Promise<DeskLayoutCard[] | undefined> {
  const authorization = tokenFirst(injector.get(ACCOUNT)!.getAT());
  const sign = await signService.getSign();
  if (!sign) {
    log.error('signDate is null');
    return undefined;
  }
  const fields = {
    authorization,
    method: 'client.getTabDetail',
    fid: '0',
    gradeLevel: '0',
    isSupportPage: '1',
    maxResults: '10',
    recommendSwitch: '1',
    reqPageNum: '0',
    roamingTime: '0',
    sign,
    translateFlag: '0',
    uri: kind === 'team' ? 'teamtemplates' : 'Fennick_tab_myDesk',
  };
  try {
    const address = stateStore().getItem('my.rzp.userInfoUrl') ?? '';
    const { data } = await clientApi.post<{ rtnCode: number; layoutData?: DeskLayoutCard[] } | undefined>(address, fields);
    if (data?.rtnCode === 0) return data.layoutData;
    log.error('request getTabDetail failed', data?.rtnCode);
  } catch {
    log.error('request getTabDetail failed');
  }
  return undefined;
}
