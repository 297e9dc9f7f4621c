const TEXT_OR_NUMBER = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g;

/** Reads JSON whose integers may have more digits than a number holds: those become text, with all their digits. */
export function parseBigJson(json: string): unknown {
  const safe = json.replace(TEXT_OR_NUMBER, (part) =>
    /^-?\d{16,}$/.test(part) && !Number.isSafeInteger(Number(part)) ? `"${part}"` : part,
  );
  return JSON.parse(safe);
}
