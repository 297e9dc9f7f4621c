import { randomUUID } from 'node:crypto';
import type { PageServer, RequestHandler } from '@/platform/runtime/main/types';
import { HTTP_FILES } from '../../common/pageHttp';

/** A page fetches what it was told of at once; after this it has gone. */
const PATIENCE = 60_000;

/** Files between the controller and a page. Each has a name that nobody can guess, and can be asked for once. */
export class PageFiles {
  private readonly handlers = new Map<string, RequestHandler>();

  constructor(server: PageServer) {
    server.mount(server.host, HTTP_FILES, (request, response, file) => {
      const handler = this.handlers.get(file);
      this.handlers.delete(file);
      if (handler) return handler(request, response, file);
      response.writeHead(404).end();
    });
  }

  /** Gives the name under which the handler answers. */
  open(handler: RequestHandler): string {
    const file = randomUUID();
    this.handlers.set(file, handler);
    setTimeout(() => this.handlers.delete(file), PATIENCE).unref();
    return file;
  }
}
