import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';

const YOUNG = 2;

/** True for a child, who is told then to ask a grown-up. */
export function isGuardianNeeded(): boolean {
  if (Number(injector.get(ACCOUNT)!.getAccountInfo().userInfo.ageGroupFlag) !== YOUNG) return false;
  toast(i18n.t('KVT_Teacher_UserIsNoProxy_Handle'));
  return true;
}
