import { sha256 } from '@/common/sha256';
import { sysConfig } from '@/common/sysConfig';
import { diallingCode, hasTrunkZero } from './diallingCodes';

/**
 * A phone number in the international form that friends are found by. What isn't one stays as it is: an e-mail address,
 * a name, digits with signs between them.
 */
export function formatPhone(account: string, country = ''): string {
  if (!account || Number.isNaN(Number(account))) return account;
  const digits = account.replace(/[\s-]/g, '').replace(/^\+/, '00');
  if (digits.startsWith('00')) return digits;
  const code = diallingCode(country);
  const national = code && digits.startsWith(code) ? digits.slice(code.length) : digits;
  return `00${code ?? '86'}${hasTrunkZero(country) ? national.replace(/^0/, '') : national}`;
}

/** Proves to the service that a friend request comes from somebody who typed the account. */
export async function digest(account: string, country?: string): Promise<string> {
  if (!account) return '';
  return sha256(`${formatPhone(account, country)}:${sysConfig.accountDigestSalt}`);
}
