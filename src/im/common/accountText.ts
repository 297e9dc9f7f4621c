/** Whether a person typed an e-mail address, by the rules of the account service. */
export function isEmail(text: string): boolean {
  return /^\s*[\w*]+(?:\.[\w*]+)*@(?:[^.]+\.)+\w+\s*$/.test(text);
}

/** Whether a person typed a phone number, with the usual signs between its digits. */
export function isMobile(text: string): boolean {
  return /^(?:\+?\d+[-. ]*)?(?:\(\d+\)[-. ]*)?\d[-. \d]{3,}\d$/.test(text);
}

const stars = (count: number) => '*'.repeat(count);

/** An account as others may read it: a part of the number or address is hidden, a name is not. */
export function maskAccount(account: string): string {
  if (/^\d*$/.test(account)) {
    const { length } = account;
    if (length < 5) return account;
    return length < 8 ? stars(length - 4) + account.slice(-4) : `${account.slice(0, 3)}${stars(6)}${account.slice(-2)}`;
  }
  const [, local, domain] = /^([^@]+)(@[^@]+)$/.exec(account) ?? [];
  if (!local || !domain) return account;
  return maskLocalPart(local) + domain;
}

function maskLocalPart(local: string): string {
  const { length } = local;
  if (length < 3) return stars(length);
  if (/^\d+$/.test(local) && length > 6) {
    return `${length > 8 ? local.slice(0, -8) + stars(4) : stars(length - 4)}${local.slice(-4)}`;
  }
  const hidden = length > 8 ? 4 : 2;
  return local.slice(0, -hidden) + stars(hidden);
}
