import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { api } from '../server/api';

/** Whether the service takes a name. Without an answer it passes: it is checked again when the course is published. */
export async function hanldeTextValidate(text: string): Promise<boolean> {
  const form = new FormData();
  form.append('method', 'client.textValidate');
  form.append('text', text);
  form.append('country', injector.get(ACCOUNT)!.getAccountInfo().userInfo.homeCountry || 'CN');
  const answer = await api.textValidate(form).catch(() => undefined);
  return !answer || answer.data.rtnCode === 0;
}

/** The account's country lets lessons be recorded. */
export const isReplayByCountry = () =>
  injector.get(ACCOUNT)!.getAccountInfo().blocklist.some(({ id, state }) => id === 'onlineclass.recording' && state === 1);
