/*
 * Opens and closes the user's session through the client and reads the privacy settings into the
 * root store. The user id noted at login is what logout later sends. Login reports failure by its
 * result, while logout throws.
 */
import { usageEvents } from '@/common/usageEvents';
import { getDeviceId } from '@/framework/common/device';
import { scopedLogger } from '@/framework/common/logger';
import { withoutAddress, type SnsClient, type SnsParts } from './client';

const log = scopedLogger('SNSService', 'imsns');

const SESSION_INVALID = 1002;

/** The signed-in user's session with the social-network service. */
export class SNSService {
  #userId = '';

  constructor(
    private readonly sns: SnsClient,
    private readonly parts: SnsParts,
  ) {}

  /** False when the service can't be reached or refuses. */
  async loginSns(): Promise<boolean> {
    log.info('SNS login');
    const start = Date.now();
    let isOpen = true;
    try {
      // Noted before the attempt and kept if it fails, so a later logout still asks the server.
      this.#userId = this.parts.root.userInfo.userId ?? '';
      await this.sns.login({ deviceID: await getDeviceId(), pushToken: '{type=1, token=NONE}', pushTokenType: 1 });
      log.info('SNS login sucess');
    } catch (error) {
      isOpen = false;
      log.error(`SNS login fail${withoutAddress((error as Error).message)}`);
    }
    usageEvents.reportLogInSNS({ delay: Date.now() - start, result: isOpen ? 1 : 2 });
    return isOpen;
  }

  /** Ends when the session is closed, or was so already; fails otherwise. */
  async logoutSNS(): Promise<void> {
    const userId = this.#userId;
    // Cleared before the request: a second logout returns at once, even if this one fails.
    this.#userId = '';
    if (!userId) return;
    const answer = await this.sns.logout(userId);
    const code = Number(answer?.resultCode);
    // An expired session counts as closed. Code 0 needs an inner result of 0 as well, and a
    // missing answer gives NaN, which throws.
    if (code !== SESSION_INVALID && !(code === 0 && answer?.LogoutSNSRsp?.result === 0)) {
      throw new Error(`The session was not closed: ${code}`);
    }
    log.info('SNS logout sucess');
  }

  /** Reads the user's privacy settings into the root store. */
  async getUserSNSInfo(): Promise<void> {
    const answer = await this.sns.post('IFriend/getUserSNSInfo');
    if (!answer) return;
    if (Number(answer.resultCode) !== 0) {
      if (answer.CException?.errorDesc) this.parts.mesBox(answer.CException.errorDesc);
      return;
    }
    // One character for each setting: "10000" turns `updateNeedVerify` on and `updateByQuandorId`
    // off. Missing flags turn both off.
    const flags = answer.GetUserSNSInfoRsp?.userSNSInfo?.privacySetFlags ?? '';
    this.parts.root.updateByQuandorId(flags[4] === '1');
    this.parts.root.updateNeedVerify(flags[0] === '1');
  }
}
