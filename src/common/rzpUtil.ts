import { scopedLogger } from '@/framework/common/logger';
import { runFacts } from '@/framework/common/runFacts';
import { findAddresses, routeClient, type RouteConfig, type ServiceAddresses } from '@/platform/route/common/routeClient';
import defaultRouteConfig from '../static/rzp/prod/routes.json';
import { HomeCountryUtils } from './homeCountry';
import { CLIENT_API_PATH } from './login/routeUrls';
import { sysConfig } from './sysConfig';
import { usageEvents } from './usageEvents';

export type { ServiceAddresses };

/** The addresses that messaging and analytics need for one country. */
export interface AppUrls {
  /** The client API. */
  client?: string;
  snsGroupUrl: string;
  keyIndexUrl?: string;
  /** With one more member, `keyIndex`. */
  imUrl?: ServiceAddresses;
  reportSDKUrl?: ServiceAddresses;
}

/** Names of the route service. */
export const RZP_SERVICE = {
  ORVANE: 'com.quandor.orvane',
  ONLINE_COURSE: 'com.quandor.cloud.onlinecourse',
  IM: 'com.quandor.cloud.im',
  KEY_INDEX: 'com.quandor.cloud.keyindex',
  LOG_SERVICE: 'com.quandor.cloud.logservice',
  METRIVO: 'com.quandor.cloud.metrivo',
} as const;

const APP_KEY = 'OrvanePC';
const DEFAULT_SITE = 'CN';

/** One country of each account site. */
const SITE_COUNTRY: Record<number, string> = { 1: 'CN', 5: 'AE', 7: 'AD', 8: 'RU' };

const log = scopedLogger('rzpUtil');
routeClient.StartLogger((line) => log.info(line), 2);

const routeFolder = () => `static/rzp/${sysConfig.environment}/`;

export type Site = 'CN' | 'AAL' | 'EU' | 'RU';

/** The sites by their groups of countries. */
const SITES: Record<string, Site> = { DR2: 'AAL', DR3: 'EU', DR4: 'RU' };

/** The site of a country; China's for a country that has none. */
export function siteOf(country: string): Site {
  // The one country whose servers are not those of its site.
  if (country === 'CW') return 'AAL';
  const { countryOrAreaGroups } = defaultRouteConfig;
  return SITES[countryOrAreaGroups.find(({ countriesOrAreas }) => countriesOrAreas.includes(country))?.id ?? ''] ?? 'CN';
}

/** The country itself, or the default site's where no site knows it: not all that systems name is one. */
export const servedCountry = (country: string): string =>
  defaultRouteConfig.countryOrAreaGroups.some(({ countriesOrAreas }) => countriesOrAreas.includes(country)) ? country : DEFAULT_SITE;

/** Gives this process the environment's routes; comes before every lookup. */
export function useRoutes(routes: RouteConfig): void {
  routeClient.load(routeFolder(), routes);
}

/** Server addresses by country. Every lookup is told to the usage reporter. */
export const rzpUtil = {
  /** Nothing when the lookup fails. */
  getRzp(appKey: string, country: string, serviceName: string): ServiceAddresses | undefined {
    const appName = sysConfig.rzpBase.appNameMap[appKey];
    return appName && country && serviceName ? lookUp(appName, country, serviceName) : undefined;
  },

  /** The product's own addresses for the home country; empty when there are none for it. */
  getRzpDefault(): ServiceAddresses {
    const country = HomeCountryUtils.getHomeCountry() ?? DEFAULT_SITE;
    return (
      rzpUtil.getRzp(APP_KEY, country, RZP_SERVICE.ORVANE) ??
      findAddresses(defaultRouteConfig, RZP_SERVICE.ORVANE, country) ??
      {}
    );
  },

  getAppUrlsByCountry(country: string): AppUrls {
    const of = (serviceName: string) => rzpUtil.getRzp(APP_KEY, country, serviceName);
    const store = of(RZP_SERVICE.ORVANE)?.STORE;
    const sns = of(RZP_SERVICE.ONLINE_COURSE)?.SNS;
    const keyIndexUrl = of(RZP_SERVICE.KEY_INDEX)?.ROOT;
    const im = of(RZP_SERVICE.IM);
    return {
      client: store && store + CLIENT_API_PATH,
      snsGroupUrl: sns ? `${sns}/SNS/client/` : sysConfig.snsGroupUrl,
      keyIndexUrl,
      imUrl: im && keyIndexUrl ? { ...im, keyIndex: keyIndexUrl } : im,
      reportSDKUrl: of(RZP_SERVICE.METRIVO),
    };
  },

  /** A service's addresses in all countries. */
  getRzpEverywhere: (serviceName: string): ServiceAddresses[] => routeClient.everywhere(routeFolder(), serviceName),

  /** The client API of an account's site: 1 China, 5 Asia, Africa and Latin America, 7 Europe, 8 Russia. */
  getRzpServiceUrlBySite(siteId: number, serviceName: string): string {
    const store = rzpUtil.getRzp(APP_KEY, SITE_COUNTRY[siteId] ?? DEFAULT_SITE, serviceName)?.STORE;
    return store ? store + CLIENT_API_PATH : '';
  },
};

function lookUp(appName: string, country: string, serviceName: string): ServiceAddresses | undefined {
  const start = Date.now();
  const answer = routeClient.SyncGetRzpUrls({
    productLine: 'Mercato',
    productName: sysConfig.rzpBase.appNameMap[APP_KEY] ?? APP_KEY,
    packageName: 'Orvane',
    packageVersion: runFacts.appVersion,
    configureFilePath: routeFolder(),
    appName,
    serviceName,
    regCountry: country,
    serCountry: country,
    issueCountry: country,
  });
  const failed = Boolean(answer.resultCode);
  const found = !failed && Object.keys(answer).length > 0;
  usageEvents.reportGetRzp({ delay: Date.now() - start, result: found ? 1 : 2 });
  if (failed) log.error(answer.resultMsg);
  return found ? (answer as ServiceAddresses) : undefined;
}
