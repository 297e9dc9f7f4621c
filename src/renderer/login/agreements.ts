import { HomeCountryUtils } from '@/common/homeCountry';
import {
  AGREEMENT_BRANCH,
  PRIVACY_STATEMENT,
  USER_AGREEMENT,
  type AgreementRecord,
  type AgreementSignItem,
  type Endpoints,
} from '@/common/login/endpoints';
import { MAIN_EVENTS } from '@/common/messages';
import type { StoredValueCipher } from '@/framework/common/cipher';
import { scopedLogger, stateStore } from '@/framework/renderer';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { useAccountStore } from '../store/account';
import type { DeviceSignEntry, SignInRecord } from './signInRecord';

const log = scopedLogger('agreements');
const MOST_ENTRIES = 100;

export interface AgreementCheckParts {
  endpoints: Pick<Endpoints, 'queryAgreement' | 'signAgreement'>;
  cipher: StoredValueCipher;
  /** Shows the terms. */
  showTerms(): unknown;
}

export interface AgreementCheckRecord extends SignInRecord {
  /** The sign-in was sent on to the account's own site. */
  crossSiteLogin?: boolean;
  /** The person has just agreed on the agreement page. */
  agreeSign?: boolean;
}

/**
 * Sees to it that whoever signs in has agreed to the terms: signs them for a person who agreed on this device, asks
 * again when they have changed, and parks the sign-in at the agreement page when the person still has to agree.
 */
export class AgreementCheck {
  constructor(private readonly parts: AgreementCheckParts) {}

  /** True when the sign-in was parked; it goes on when the person agrees. Fails for one that has ended meanwhile. */
  async checkAgreement(record: AgreementCheckRecord, signal: AbortSignal): Promise<boolean> {
    const { crossSiteLogin = false } = record;
    // Each country has documents of its own. Those of the home country were shown.
    const shown = HomeCountryUtils.getHomeCountry() ?? '';
    const country = record.userInfo.userCountryCode || shown;
    const person = { userId: record.userInfo.userId, country };
    if (record.agreeSign) await this.recordOnDevice(person);

    const entries = stateStore().getItem('my.signAgreementInfo') || [];
    const hasJustAgreed = entries.length === 0 && !crossSiteLogin && country === shown;
    const isIn = await this.isAmong(entries, person);
    const signed = await this.query(record, country);
    signal.throwIfAborted();

    const isNewToServer = signed?.length === 0;
    const mustAgree = !isIn && (isNewToServer || !signed) && !hasJustAgreed;
    if (mustAgree) {
      HomeCountryUtils.setLocalCountry(country);
      this.park(record);
      return true;
    }
    if (!isIn) await this.recordOnDevice(person);
    if (isNewToServer) this.sign(record, bothDocuments(country));
    const changed = signed?.filter(({ needSign }) => needSign) ?? [];
    if (changed.length > 0) useAccountStore().updateReSignAgrInfo(changed.map(toSignItem));
    return false;
  }

  /** The person's signatures; nothing when the server can't tell. */
  private async query({ sessionId, accessToken }: SignInRecord, countryCode: string): Promise<AgreementRecord[] | undefined> {
    try {
      return (await this.parts.endpoints.queryAgreement({ sessionId, accessToken, countryCode })).signInfo ?? [];
    } catch (error) {
      log.error('The agreements could not be queried:', error);
      return undefined;
    }
  }

  private sign({ sessionId, accessToken }: SignInRecord, signInfo: AgreementSignItem[]): void {
    this.parts.endpoints
      .signAgreement({ signInfo, sessionId, accessToken })
      .catch((error: unknown) => log.error('The agreements could not be signed:', error));
  }

  private async isAmong(entries: DeviceSignEntry[], { userId, country }: DeviceSignEntry): Promise<boolean> {
    const found = await Promise.all(
      entries.map(async (entry, index) => {
        if (entry.country !== country) return false;
        try {
          const keyPath = `my.signAgreementInfo[${index}].userId`;
          return (await this.parts.cipher.tranDecrypt(entry.userId, 'state', keyPath)) === userId;
        } catch {
          // Written by another installation: nobody whom this one knows.
          return false;
        }
      }),
    );
    return found.includes(true);
  }

  private async recordOnDevice({ userId, country }: DeviceSignEntry): Promise<void> {
    const entry = { userId: await this.parts.cipher.tranEncrypt(userId), country };
    const entries = stateStore().getItem('my.signAgreementInfo') || [];
    stateStore().setItem('my.signAgreementInfo', [...entries.slice(1 - MOST_ENTRIES), entry], true);
  }

  private park({ sessionId, accessToken, userInfo, blocklist, tabInfo, sid }: SignInRecord): void {
    const parked = { sessionId, accessToken, userInfo, blocklist, tabInfo, sid };
    stateStore().setItem('my.StoreUserAgrSignInfo', parked);
    this.parts.showTerms();
  }
}

const toSignItem = ({ agrType, branchId, country, language }: AgreementRecord): AgreementSignItem => ({
  agrType,
  branchId,
  country,
  isAgree: true,
  language,
});

function bothDocuments(country: string): AgreementSignItem[] {
  const language = HomeCountryUtils.getHomeLanguage();
  return [USER_AGREEMENT, PRIVACY_STATEMENT].map((agrType) =>
    toSignItem({ agrType, branchId: AGREEMENT_BRANCH, country, language }),
  );
}

/** Opens a document of the service in the system's browser, in the person's language. */
export function openAgreementUrl(page: Pick<PageRuntime, 'ask'>, address: string, branchId: number): Promise<void> {
  const query = {
    country: HomeCountryUtils.getHomeCountry() ?? '',
    branchid: branchId,
    language: HomeCountryUtils.getHomeLanguage(),
  };
  const text = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return page.ask(MAIN_EVENTS.OPEN_EXTERNALLY, address + text.join('&'));
}
