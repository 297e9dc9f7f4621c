import { configStore } from '@/framework/common/stores';
import type { Endpoints } from './endpoints';

/** Holds the request signature, which the server issues for a language and an account country. */
export class SignService {
  private sign = '';
  private locale = '';
  private country?: string;

  constructor(private readonly endpoints: Pick<Endpoints, 'requestSign'>) {}

  /** The home country when it is first asked for; from then on only the sign-in changes it. */
  private get userCountryCode(): string {
    return (this.country ??= configStore().getItem('my.userCountryCode') || 'CN');
  }

  /** The signature for the language of the settings, unless another one is named. */
  async getSign(locale = configStore().getItem('my.locale') ?? ''): Promise<string> {
    if (this.sign && this.locale === locale) return this.sign;
    const accountZone = this.userCountryCode;
    const sign = await this.endpoints.requestSign({ locale, accountZone });
    if (accountZone !== this.userCountryCode) return this.getSign(locale);
    this.sign = sign;
    this.locale = locale;
    return sign;
  }

  /** Asks the server even if it has given one. */
  renewSign(): Promise<string> {
    this.sign = '';
    return this.getSign();
  }

  updateUserCountryCode(code: string): void {
    if (code === this.userCountryCode) return;
    this.country = code;
    this.sign = '';
  }
}
