import { beforeEach, expect, it } from 'vitest';
import { injector } from '@/framework/common/injector';
import { BI_REPORTER } from '@/framework/common/reporter';
import { CONFIG_STORE, Storage, type ConfigValues } from '@/framework/common/stores';
import prod from '../static/rzp/prod/routes.json';
import { RZP_SERVICE, rzpUtil, siteOf, useRoutes } from './rzpUtil';
import { fixSysConfig, type SysConfig } from './sysConfig';

class MemoryStore extends Storage<ConfigValues> {
  override setItem(keyPath: string, value: unknown) {
    this.write(keyPath, value);
  }
}

const settings = new MemoryStore('config');
injector.register(CONFIG_STORE, settings);
let results: unknown[] = [];
injector.register(BI_REPORTER, { report: (_id, _label, { result }) => results.push(result) });
fixSysConfig({
  environment: 'mirror',
  rzpBase: { appNameMap: { OrvanePC: 'OrvanePC' } },
  snsGroupUrl: 'https://sns.example/SNS/client/',
} as unknown as SysConfig);

const nothing = { countryOrAreaGroups: [], services: [] };

beforeEach(() => {
  results = [];
  settings.setStore({});
  useRoutes(prod);
});

it.each([
  [undefined, 'cn'],
  ['GB', 'eu'],
  ['CW', 'eu'],
  ['JP', 'aal'],
  ['RU', 'ru'],
])('falls back to the built-in table for home country %s', (country, site) => {
  settings.setItem('my.userCountryCode', country);
  useRoutes(nothing);
  expect(rzpUtil.getRzpDefault().STORE).toBe(`https://store-${site}.orvane.example`);
  expect(results).toEqual([2]);
});

it('has no default address for a country in no group', () => {
  settings.setItem('my.userCountryCode', 'ZZ');
  expect(rzpUtil.getRzpDefault()).toEqual({});
});

it('asks and reports nothing for an unknown application, no country or no service', () => {
  expect(rzpUtil.getRzp('unknown', 'CN', RZP_SERVICE.ORVANE)).toBeUndefined();
  expect(rzpUtil.getRzp('OrvanePC', '', RZP_SERVICE.ORVANE)).toBeUndefined();
  expect(rzpUtil.getRzp('OrvanePC', 'CN', '')).toBeUndefined();
  expect(results).toEqual([]);
});

it('gathers the addresses of a country', () => {
  expect(rzpUtil.getAppUrlsByCountry('CN')).toMatchObject({
    client: 'https://store-cn.orvane.example/teamspace/api/clientApi',
    snsGroupUrl: 'https://sns-cn.orvane.example/SNS/client/',
    keyIndexUrl: 'https://keyindex-cn.orvane.example/',
    imUrl: { mtsServerUrl: 'https://im-cn.orvane.example:8443/mts', keyIndex: 'https://keyindex-cn.orvane.example/' },
    reportSDKUrl: { ROOT: 'https://metrics-cn.orvane.example:443' },
  });
  expect(results).toEqual([1, 1, 1, 1, 1]);
  useRoutes(nothing);
  expect(rzpUtil.getAppUrlsByCountry('CN').snsGroupUrl).toBe('https://sns.example/SNS/client/');
});

it.each([
  [1, 'cn'],
  [5, 'aal'],
  [6, 'cn'],
  [7, 'eu'],
  [8, 'ru'],
])('finds the client API of account site %i', (siteId, site) => {
  const address = `https://store-${site}.orvane.example/teamspace/api/clientApi`;
  expect(rzpUtil.getRzpServiceUrlBySite(siteId, RZP_SERVICE.ORVANE)).toBe(address);
});

it('knows the site of every country', () => {
  const sites = { CN: ['CN', 'ZZ', ''], AAL: ['BR', 'HK', 'JP', 'KR', 'CW'], EU: ['US', 'TR', 'IL'], RU: ['RU'] };
  for (const [site, countries] of Object.entries(sites)) expect(countries.map(siteOf)).toEqual(countries.map(() => site));
});
