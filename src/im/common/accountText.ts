/** Whether a person typed an e-mail address, by the rules of the account service. */
export function isEmail(text: string): boolean {
  return /^\s*[\w*]+(?:\.[\w*]+)*@(?:[^.]+\.)+\w+\s*$/.test(text);
}

/** Whether a person typed a phone number, with the usual signs between its digits. */
export function isMobile(text: string): boolean {
  return /^(?:\+?\d+[-. ]*)?(?:\(\d+\)[-. ]*)?\d[-. \d]{3,}\d$/.test(text);
}
