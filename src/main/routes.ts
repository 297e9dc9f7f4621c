import { RZP_SERVICE } from '@/common/rzpUtil';
import { serviceAddresses } from '@/common/serviceAddresses';
import { sysConfig } from '@/common/sysConfig';
import type { RouteConfig, ServiceAddresses } from '@/platform/route/common/routeClient';

const FILES = import.meta.glob<RouteConfig>('../static/rzp/*/routes.json', { import: 'default' });

/** The environment's routes. In `dev` the local service answers for every country. */
export async function readRoutes(): Promise<RouteConfig> {
  if (sysConfig.localService) return localRoutes(sysConfig.localService);
  const read = FILES[`../static/rzp/${sysConfig.environment}/routes.json`];
  if (!read) throw new Error(`The environment ${sysConfig.environment} has no routes`);
  return read();
}

function localRoutes(base: string): RouteConfig {
  const at = serviceAddresses(base);
  const { STORE, UC, WEB, DES, SNS, ckmServerUrl, mtsServerUrl, trsServerUrl, trsV2ServerUrl } = at;
  const services: [name: string, addresses: ServiceAddresses][] = [
    [RZP_SERVICE.ORVANE, { STORE, UC, WEB }],
    [RZP_SERVICE.ONLINE_COURSE, { DES, STORE, SNS }],
    [RZP_SERVICE.IM, { ckmServerUrl, mtsServerUrl, trsServerUrl, trsV2ServerUrl }],
    [RZP_SERVICE.KEY_INDEX, { ROOT: at.keyindexRoot }],
    [RZP_SERVICE.LOG_SERVICE, { ROOT: at.logserviceRoot }],
    [RZP_SERVICE.METRIVO, { ROOT: at.metrivoRoot }],
  ];
  return {
    countryOrAreaGroups: [],
    services: services.map(([name, addresses]) => ({ name, routeBy: 'unconditional', servings: [{ addresses }] })),
  };
}
