/** The address without every parameter that is a token, wherever it stands. */
export function withoutToken(address: string): string {
  const kept = address.replace(/(?<=[?&#])[^?&#=]*token[^?&#=]*=[^&#]*&?/gi, '');
  return kept === address ? address : kept.replace(/[?&]+(?=#|$)/g, '');
}
