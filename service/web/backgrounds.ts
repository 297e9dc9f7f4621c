import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';
import hills from './backgrounds/hills.jpg?inline';
import lake from './backgrounds/lake.jpg?inline';
import study from './backgrounds/study.jpg?inline';
import window from './backgrounds/window.jpg?inline';

const PICTURES: Record<string, string> = { 'study.jpg': study, 'window.jpg': window, 'lake.jpg': lake, 'hills.jpg': hills };

const FOLDER = '/backgrounds/';

/** Where the list of pictures to put behind people lies: a folder and a name in it. */
export const backgroundList = ({ addresses }: ServiceContext) => ({ resUrl: addresses.WEB + FOLDER, metaFile: 'list.json' });

export const backgroundAddresses = (context: ServiceContext) =>
  Object.keys(PICTURES).map((name) => backgroundList(context).resUrl + name);

/** Pictures to put behind people, and their list. */
export const backgrounds =
  (context: ServiceContext): FastifyPluginCallback =>
  (app, _options, done) => {
    const { metaFile } = backgroundList(context);
    app.get(FOLDER + metaFile, () => ({
      backImage: { backGround: backgroundAddresses(context).map((url) => ({ url })) },
      blur: { radius: 22 },
    }));
    for (const [name, picture] of Object.entries(PICTURES)) {
      const content = Buffer.from(picture.split(',')[1]!, 'base64');
      app.get(FOLDER + name, (_request, reply) => reply.type('image/jpeg').send(content));
    }
    done();
  };
