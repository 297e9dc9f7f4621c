import { logger } from './logger';
import type { ServiceKey } from './service';

export const _ROOT_ = '_root_';

type Class = new () => object;

interface InjectorEntry {
  namespace: string;
  clazz: unknown;
  instance?: Record<string, unknown>;
  /** The object exists. */
  initialized: boolean;
  /** The object's empty fields have been filled. */
  resolved: boolean;
  resolving: boolean;
}

export interface RegisterOptions {
  namespace?: string;
  overwrite?: boolean;
}

/**
 * The named objects of a process. One given as a class is built when it is first asked for; then too its empty
 * fields are filled with the services of the same name. Fields whose names begin with "_" are its own affair.
 */
export class Injector {
  private readonly container = new Map<string, Map<string, InjectorEntry>>();

  constructor(readonly name = 'default') {}

  register<S extends object>(
    service: ServiceKey<S> | string,
    classOrObject: S | (new () => S),
    options: RegisterOptions | string = {},
    namespace?: string,
  ): void {
    const name = nameOf(service);
    if (!name || !classOrObject) return;
    const { overwrite = false, ...given } = typeof options === 'string' ? { namespace: options } : options;
    const space = namespace ?? given.namespace ?? _ROOT_;
    const entries = this.container.get(space) ?? new Map<string, InjectorEntry>();
    this.container.set(space, entries);
    if (entries.has(name) && !overwrite) {
      const message = `${name} exists, can not re-register a service with the same name`;
      logger.error(message);
      throw new Error(message);
    }
    const isClass = typeof classOrObject === 'function';
    entries.set(name, {
      namespace: space,
      clazz: isClass ? classOrObject : classOrObject.constructor,
      instance: isClass ? undefined : (classOrObject as Record<string, unknown>),
      initialized: !isClass,
      resolved: false,
      resolving: false,
    });
    logger.info(`${name} registed`);
  }

  get(): { error: string };
  get<S>(service: ServiceKey<S>, namespace?: string): S | undefined;
  get(service: string, namespace?: string): unknown;
  get(service: ServiceKey<unknown> | string = '', namespace = _ROOT_): unknown {
    const name = nameOf(service);
    if (!name) return { error: 'serviceName not given' };
    const entry = this.container.get(namespace)?.get(name);
    if (!entry) {
      logger.warn(`service: ${name} not found`);
      return undefined;
    }
    if (!entry.resolved && !entry.resolving) this.fill(entry);
    return entry.instance;
  }

  toString(): string {
    return `Injector[${this.name}]`;
  }

  private fill(entry: InjectorEntry): void {
    entry.resolving = true;
    const instance = (entry.instance ??= new (entry.clazz as Class)() as Record<string, unknown>);
    entry.initialized = true;
    for (const field of Object.keys(instance)) {
      if (field.startsWith('_') || instance[field]) continue;
      const service = this.get(field, entry.namespace) ?? (entry.namespace === _ROOT_ ? undefined : this.get(field));
      if (service) instance[field] = service;
    }
    entry.resolving = false;
    entry.resolved = true;
  }
}

function nameOf(service: ServiceKey<unknown> | string): string {
  return typeof service === 'string' ? service : service?.name;
}

/** The one injector of this process. */
export const injector = new Injector();
injector.register('logger', logger);
