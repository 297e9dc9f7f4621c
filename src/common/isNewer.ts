/** Compares dotted numbers from the left. What a version lacks counts as 0, a part that is no number as equal. */
export function isNewer(releaseName: string, buildVersion: string): boolean {
  const build = buildVersion.split('.').map(Number);
  for (const [index, part] of releaseName.split('.').entries()) {
    const difference = parseInt(part, 10) - (build[index] ?? 0);
    if (difference) return difference > 0;
  }
  return false;
}
