/** The addresses of one service for one country, by their keys: `STORE`, `ROOT` … */
export type ServiceAddresses = Readonly<Record<string, string>>;

/** What a route file holds. */
export interface RouteConfig {
  countryOrAreaGroups: readonly { id: string; name: string; countriesOrAreas: readonly string[] }[];
  services: readonly {
    name: string;
    /** "unconditional": the one serving is for every country. */
    routeBy: string;
    servings: readonly { countryOrAreaGroup?: string; addresses: ServiceAddresses }[];
  }[];
}

export interface RouteRequest {
  productLine: string;
  productName: string;
  packageName: string;
  packageVersion: string;
  /** The folder of the environment's route files. */
  configureFilePath: string;
  appName: string;
  serviceName: string;
  regCountry: string;
  serCountry: string;
  issueCountry: string;
}

export interface RouteFailure {
  resultCode: number | string;
  resultMsg: string;
}

/** The addresses of a service; nothing for an unknown service and for a country that belongs to no group. */
export function findAddresses(
  { countryOrAreaGroups, services }: RouteConfig,
  serviceName: string,
  country: string,
): ServiceAddresses | undefined {
  const service = services.find(({ name }) => name === serviceName);
  if (service?.routeBy === 'unconditional') return service.servings[0]?.addresses;
  const group = countryOrAreaGroups.find(({ countriesOrAreas }) => countriesOrAreas.includes(country));
  return group && service?.servings.find(({ countryOrAreaGroup }) => countryOrAreaGroup === group.id)?.addresses;
}

/** Finds server addresses in the route files of an environment. */
class RouteClient {
  private readonly configs = new Map<string, RouteConfig>();
  private log?: (line: string) => void;

  /** Level 0 is silence. */
  StartLogger(callback: (line: string) => void, level: number): void {
    this.log = level > 0 ? callback : undefined;
  }

  /** Takes the content of a folder's route file. */
  load(folder: string, config: RouteConfig): void {
    this.configs.set(folder, config);
    this.log?.(`${config.services.length} services loaded from ${folder}`);
  }

  /** The service's addresses in all countries. */
  everywhere(folder: string, serviceName: string): ServiceAddresses[] {
    const service = this.configs.get(folder)?.services.find(({ name }) => name === serviceName);
    return service?.servings.map(({ addresses }) => addresses) ?? [];
  }

  SyncGetRzpUrls({ configureFilePath, serviceName, serCountry }: RouteRequest): ServiceAddresses | RouteFailure {
    const config = this.configs.get(configureFilePath);
    if (!config) return { resultCode: 1, resultMsg: `No route file was loaded from ${configureFilePath}` };
    const addresses = findAddresses(config, serviceName, serCountry);
    return addresses ?? { resultCode: 2, resultMsg: `${serviceName} has no address for ${serCountry}` };
  }
}

export const routeClient = new RouteClient();
