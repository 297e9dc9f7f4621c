import { markRaw } from 'vue';
import { createI18n } from 'vue-i18n';
import { RIGHT_TO_LEFT } from './languageList';
import { fillPlaceholders, type Writing } from './placeholders';

/** One language's texts by key. Keys of a group carry it in front: `IM_MODULE.OV_voice`. */
export type TextTable = Readonly<Record<string, string>>;

/** A folder with one JSON file a language, named by its code: what `import.meta.glob` with `import: 'default'` gives. */
export type LanguageFiles = Readonly<Record<string, () => Promise<TextTable>>>;

/** A list fills `{0}`, `{1}` …; a record fills the placeholders named like its fields. A list in it is several names. */
export type TextValues = readonly unknown[] | Readonly<Record<string, unknown>>;

/** Nested groups of texts, as far as a caller has them that way. */
export interface TextTree {
  readonly [key: string]: string | TextTree;
}

/** Shown while a language has no text of its own. */
export const FALLBACK_LANGUAGE = 'en_US';

/**
 * Shows each English text behind the number of its entry, for translators.
 * Its files hold only the marks; a key without one is a text not yet handed
 * out and shows as its key.
 */
export const PSEUDO_LANGUAGE = 'zz_ZX';

/** English between such texts: without the marks its full stop would come first. */
export const keepLeftToRight = (text: string) => `\u2066${text}\u2069`;

export function createCatalogue() {
  const sources: { prefix: string; files: Map<string, () => Promise<TextTable>> }[] = [];
  const merged = new Map<string, TextTable>();
  // vue-i18n reads `{ } @ $ |` in a text as syntax, so it only holds the texts here: `tm` gives them as they are.
  const { global: store } = createI18n({
    legacy: false,
    locale: '',
    fallbackLocale: FALLBACK_LANGUAGE,
    messages: {} as Record<string, TextTable>,
    messageResolver: (table, key) => (table as TextTable)[key] ?? null,
  });
  let wanted = '';

  async function readSource({ prefix, files }: (typeof sources)[number], code: string): Promise<[string, TextTable]> {
    if (code !== PSEUDO_LANGUAGE) return [prefix, (await files.get(code)?.()) ?? {}];
    const [english, marks] = await Promise.all([files.get(FALLBACK_LANGUAGE)?.(), files.get(code)?.()]);
    const texts: TextTable = english ?? {};
    if (!marks) return [prefix, texts];
    return [prefix, Object.fromEntries(Object.entries(marks).map(([key, mark]) => [key, mark + (texts[key] ?? '')]))];
  }

  async function read(code: string): Promise<TextTable> {
    const table: Record<string, string> = emptyTable();
    for (const [prefix, texts] of await Promise.all(sources.map((source) => readSource(source, code)))) {
      for (const key in texts) table[prefix + key] = texts[key]!;
    }
    return table;
  }

  /** Only the active language and English stay in memory. */
  function show(code: string, tables: Map<string, TextTable>): void {
    for (const old of Object.keys(store.messages.value)) if (!tables.has(old)) store.setLocaleMessage(old, emptyTable());
    for (const [language, table] of tables) {
      store.setLocaleMessage(language, Object.assign(table, merged.get(language)));
    }
    // The pseudo-language has to show what it lacks.
    store.fallbackLocale.value = code === PSEUDO_LANGUAGE ? false : FALLBACK_LANGUAGE;
    store.locale.value = code;
  }

  /** Reads again when a feature added its texts meanwhile. */
  async function readBoth(code: string): Promise<Map<string, TextTable>> {
    const known = sources.length;
    const languages = [...new Set([FALLBACK_LANGUAGE, code])];
    const tables = await Promise.all(languages.map(async (language) => [language, await read(language)] as const));
    return known === sources.length || wanted !== code ? new Map(tables) : readBoth(code);
  }

  /**
   * Makes `code` the active language once its texts, and what the caller
   * loads `alongside`, are there. Rejects, and leaves the language as it is,
   * when they can't be read. Of several calls the last one counts.
   */
  async function setLocale(code: string, alongside?: Promise<unknown>): Promise<void> {
    wanted = code;
    try {
      const [tables] = await Promise.all([readBoth(code), alongside]);
      if (wanted === code) show(code, tables);
    } catch (error) {
      if (wanted !== code) return;
      wanted = store.locale.value;
      throw error;
    }
  }

  const isMirrorLanguage = () => RIGHT_TO_LEFT.includes(store.locale.value);

  /** The text as it stands in the catalogue, its placeholders unfilled; of the active language, else English. */
  function textOf(key: string): string | undefined {
    const text: unknown = store.tm(key);
    if (typeof text !== 'string') return undefined;
    const isForeign = isMirrorLanguage() && store.messages.value[store.locale.value]?.[key] === undefined;
    return isForeign ? keepLeftToRight(text) : text;
  }

  return {
    /** The active language, empty until the first one is loaded. Change it with `setLocale`. */
    get locale(): string {
      return store.locale.value;
    },
    /** The texts in memory, by language and whole key. */
    get messages(): Readonly<Record<string, TextTable>> {
      return store.messages.value;
    },
    setLocale,
    textOf,

    /** The text of `key` with its placeholders filled, or the key itself where no language has one. */
    t(key: string, values?: TextValues): string {
      const text = textOf(key);
      return text === undefined ? key : fillText(text, values, { language: store.locale.value, isMirrored: isMirrorLanguage() });
    },

    /**
     * Adds a feature's texts: `addCatalogue('IM_MODULE.', import.meta.glob('./langs/*.json', { import: 'default' }))`.
     * Its languages are read when they are needed, the active one at once.
     */
    async addCatalogue(prefix: string, files: LanguageFiles): Promise<void> {
      const byCode = Object.entries(files).map(([path, load]) => [path.replace(/^.*\/|\.json$/g, ''), load] as const);
      sources.push({ prefix, files: new Map(byCode) });
      if (wanted) await setLocale(wanted);
    },

    /** Lays texts over those of a language, for as long as the process lives. */
    mergeLocaleMessage(code: string, tree: TextTree): void {
      merged.set(code, { ...merged.get(code), ...flatten(tree) });
      const table = store.messages.value[code];
      if (table) store.setLocaleMessage(code, Object.assign(emptyTable(), table, merged.get(code)));
    },

    /** Whether the active language is written from right to left. */
    isMirrorLanguage,
    /** Whether numbers and dates are written with Arabic-Indic digits. */
    isArabLanguage: () => store.locale.value === 'ar_SA',
    /** `text` in capitals as the active language writes them. */
    upperCase: (text: string) => text.toLocaleUpperCase(store.locale.value.split('_')[0] || undefined),
  };
}

/** Without inherited names, so that every key is a text or missing. Raw: a language changes as a whole. */
const emptyTable = (): Record<string, string> => markRaw(Object.create(null));

function fillText(text: string, values: TextValues | undefined, writing: Writing): string {
  if (!values) return text;
  const fields = values as Readonly<Record<string, unknown>>;
  return fillPlaceholders(text, /\{(\w+)\}/g, writing, (name) =>
    Object.hasOwn(fields, name) ? [fields[name]].flat() : undefined,
  );
}

function flatten(tree: TextTree, prefix = ''): TextTable {
  return Object.assign(
    {},
    ...Object.entries(tree).map(([key, node]) =>
      typeof node === 'string' ? { [prefix + key]: node } : flatten(node, `${prefix + key}.`),
    ),
  );
}
