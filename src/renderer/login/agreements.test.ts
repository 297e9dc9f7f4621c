import { describe, expect, it } from 'vitest';
import { OK, UNREACHABLE, USER, type Reply } from '@/common/login/testing';
import { useAccountStore } from '../store/account';
import { signInWorld } from './testing';

const record = { userInfo: USER as never, sessionId: 'session', accessToken: 'token', sid: 1 };
const signed = (needSign: boolean) => ({
  ...OK,
  signInfo: [{ agrType: 280, branchId: 2, country: 'DE', language: 'de_DE', needSign }],
});
const unknown = { ...OK, signInfo: [] };
const goesOn = new AbortController().signal;

/** Who has agreed on this device before. */
const DEVICE = {
  nobody: undefined,
  another: [{ userId: '<9>', country: 'DE' }],
  'this one, elsewhere': [{ userId: '<7>', country: 'US' }],
  'this one': [{ userId: 'of an old installation', country: 'DE' }, { userId: '<7>', country: 'DE' }],
};

describe('the terms at a sign-in', () => {
  it.each<{
    device: keyof typeof DEVICE;
    server: Reply;
    /** The country whose terms were shown, where it isn't the account's. */
    shown?: string;
    crossSiteLogin?: boolean;
    agreeSign?: boolean;
    parked?: true;
    signs?: true;
    asksAgain?: true;
    recorded?: true;
  }>([
    { device: 'nobody', server: unknown, signs: true, recorded: true },
    { device: 'nobody', server: unknown, crossSiteLogin: true, parked: true },
    { device: 'nobody', server: unknown, shown: 'US', parked: true },
    { device: 'nobody', server: signed(false), shown: 'US', recorded: true },
    { device: 'nobody', server: signed(false), recorded: true },
    { device: 'nobody', server: signed(true), recorded: true, asksAgain: true },
    { device: 'nobody', server: UNREACHABLE, recorded: true },
    { device: 'nobody', server: UNREACHABLE, crossSiteLogin: true, parked: true },
    { device: 'another', server: unknown, parked: true },
    { device: 'another', server: unknown, agreeSign: true, signs: true, recorded: true },
    { device: 'another', server: signed(false), recorded: true },
    { device: 'another', server: UNREACHABLE, parked: true },
    { device: 'this one, elsewhere', server: unknown, parked: true },
    { device: 'this one', server: unknown, signs: true },
    { device: 'this one', server: signed(true), asksAgain: true },
    { device: 'this one', server: UNREACHABLE },
  ])('$device agreed here: $server', async ({ device, server, shown = 'DE', crossSiteLogin, agreeSign, ...expected }) => {
    const world = signInWorld({ 'client.queryAgreementV2': server });
    world.config.setItem('my.userCountryCode', shown);
    const before = DEVICE[device] ?? [];
    if (before.length > 0) world.state.setItem('my.signAgreementInfo', before);
    const parked = await world.agreements.checkAgreement({ ...record, crossSiteLogin, agreeSign }, goesOn);
    expect(parked).toBe(expected.parked ?? false);
    expect(world.shown).toEqual(parked ? ['/agreement'] : []);
    if (parked) expect(world.config.getItem('my.userCountryCode')).toBe('DE');
    expect(world.methods().includes('signAgreementV2')).toBe(expected.signs ?? false);
    expect(useAccountStore().reSignAgrInfo).toHaveLength(expected.asksAgain ? 1 : 0);
    const entries = world.state.getItem('my.signAgreementInfo') ?? [];
    expect(entries.slice(before.length)).toEqual(expected.recorded ? [{ userId: '<7>', country: 'DE' }] : []);
  });

  it('are remembered for the last hundred people', async () => {
    const world = signInWorld();
    world.config.setItem('my.userCountryCode', 'DE');
    world.state.setItem('my.signAgreementInfo', Array.from({ length: 100 }, (_, i) => ({ userId: `<u${i}>`, country: 'DE' })));
    await world.agreements.checkAgreement(record, goesOn);
    const entries = world.state.getItem('my.signAgreementInfo')!;
    expect(entries).toHaveLength(100);
    expect([entries[0]!.userId, entries[99]!.userId]).toEqual(['<u1>', '<7>']);
  });
});
