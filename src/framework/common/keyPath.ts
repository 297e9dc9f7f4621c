export type JsonObject = Record<string, unknown>;

/** Names that lead out of the data, to what all objects share. */
const FORBIDDEN = new Set(['__proto__', 'constructor', 'prototype']);

/** The names of a path such as `my.list[3].id`. */
function namesOf(keyPath: string): string[] {
  return keyPath.replace(/\[(\d+)\]/g, '.$1').split('.');
}

/** The value at the path; nothing where the path leads nowhere. */
export function getAt(root: JsonObject, keyPath: string): unknown {
  let value: unknown = root;
  for (const name of namesOf(keyPath)) {
    if (!isObject(value) || !Object.hasOwn(value, name)) return undefined;
    value = value[name];
  }
  return value;
}

/** Sets the value at the path. What stands in the way and can't hold the next name gives way to an object. */
export function setAt(root: JsonObject, keyPath: string, value: unknown): void {
  const names = namesOf(keyPath);
  if (names.some((name) => FORBIDDEN.has(name))) throw new Error(`Key path not allowed: ${keyPath}`);
  const last = names.pop()!;
  let target = root;
  names.forEach((name, index) => {
    const next = target[name];
    const child = isObject(next) && canHold(next, names[index + 1] ?? last) ? next : {};
    target[name] = child;
    target = child;
  });
  target[last] = value;
}

export function isObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null;
}

function canHold(value: JsonObject, name: string): boolean {
  return !Array.isArray(value) || /^\d+$/.test(name);
}
