import { createHash } from 'node:crypto';
import { buffer } from 'node:stream/consumers';
import dice from '@phosphor-icons/core/assets/duotone/dice-five-duotone.svg?raw';
import quiz from '@phosphor-icons/core/assets/duotone/exam-duotone.svg?raw';
import type { FastifyPluginCallback } from 'fastify';
import { ZipFile } from 'yazl';
import { QUESTION_KINDS, type ToolletDescriptor } from '@/classroom/common/toollets';
import { LanguageList, type LanguageCode } from '@/langs/languageList';
import type { ServiceContext } from '../context';
import { groupIn, textsIn, writingOf } from '../langs';

const FILES = import.meta.glob<string>('./*/*.{js,css}', { query: '?raw', import: 'default', eager: true });

/** What a tool says, by the language of the lesson. */
const textsOf = (folder: Folder) =>
  Object.fromEntries(LanguageList.map(({ type }) => [type, { ...writingOf(type), ...groupIn(type, folder) }]));

/** What the tutor can ask for, each with a text of its name. */
const QUIZ_KINDS: (keyof ReturnType<typeof groupIn<'quiz'>>)[] = QUESTION_KINDS.flatMap((kind) =>
  kind === 'select' ? [kind, 'multi'] : kind,
);

/** What a tool's script finds before it begins. */
function constantsOf(folder: Folder): string {
  const kinds = folder === 'quiz' ? `const KINDS = ${JSON.stringify(QUIZ_KINDS)};\n` : '';
  return `const TEXTS = ${JSON.stringify(textsOf(folder))};\n${kinds}`;
}

const ACCENT = '#1f6feb';

/** The packages are the same at every start, so that their digests are too. */
const WRITTEN = new Date(2024, 0, 1);

const TOOLLETS = [
  { id: '1001', folder: 'quiz', icon: quiz, size: { width: 360, height: 460 } },
  { id: '1002', folder: 'dice', icon: dice, size: { width: 280, height: 320 } },
] as const;
type Folder = (typeof TOOLLETS)[number]['folder'];

interface Package {
  zip: Buffer;
  /** SHA-256 in small hexadecimal letters. */
  digest: string;
}

async function packFolder(folder: Folder): Promise<Package> {
  const archive = new ZipFile();
  for (const [path, text] of Object.entries(FILES)) {
    const [, from, name] = path.split('/');
    if (from !== folder) continue;
    const whole = name === 'index.js' ? constantsOf(folder) + text : text;
    archive.addBuffer(Buffer.from(whole), name!, { mtime: WRITTEN });
  }
  archive.end();
  const zip = await buffer(archive.outputStream);
  return { zip, digest: createHash('sha256').update(zip).digest('hex') };
}

const packages = new Map<string, Promise<Package>>();

function packageOf(folder: Folder): Promise<Package> {
  let made = packages.get(folder);
  if (!made) packages.set(folder, (made = packFolder(folder)));
  return made;
}

/** The teaching tools that a teacher can open in a lesson. */
export const describeToollets = ({ addresses }: ServiceContext, language: LanguageCode): Promise<ToolletDescriptor[]> =>
  Promise.all(
    TOOLLETS.map(async ({ id, folder, size }) => ({
      id,
      name: textsIn(language)[`${folder}.title`],
      iconUri: `${addresses.DES}/toollets/${folder}.svg`,
      downLoadUri: `${addresses.DES}/toollets/${folder}.zip`,
      fileSign: (await packageOf(folder)).digest,
      preference: JSON.stringify({ pc: { window: { size, menu: { show: true } } } }),
    })),
  );

/** The tools' packages. */
export const toolletServer: FastifyPluginCallback = (app, _options, done) => {
    for (const { folder, icon } of TOOLLETS) {
      app.get(`/toollets/${folder}.svg`, (_request, reply) =>
        reply.type('image/svg+xml').send(icon.replaceAll('currentColor', ACCENT)),
      );
      app.get(`/toollets/${folder}.zip`, async (_request, reply) => reply.type('application/zip').send((await packageOf(folder)).zip));
    }
    done();
  };
