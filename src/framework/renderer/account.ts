import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { Account, ACCOUNT, ACCOUNT_SERVICE, type AccountInfo, type AccountService, type AT } from '../common/account';
import { injector } from '../common/injector';
import type { Remote } from '../common/service';
import { PERSON_WINDOWS } from '../common/windows';
import { client } from './client';
import { Replica } from './replica';

/** A window's copy of the account: changed here and in the controller, which tells the other windows. */
export class RendererAccount extends Account {
  private readonly replica = new Replica<Partial<AccountInfo>>((change) => this.setAttrs(change));

  constructor(
    private readonly id: number,
    private readonly mainService: Remote<AccountService>,
  ) {
    super();
    const follow = (change: Partial<AccountInfo>, senderId: number | null) => this.replica.notice(change, senderId === id);
    mainService.onAccountInfoUpdated(follow);
    mainService.onATUpdated(follow);
  }

  override setAccountInfo(info: Partial<AccountInfo>): void {
    this.replica.change(info, this.mainService.setAccountInfo(info, this.id));
  }

  /** Without an access token it does nothing. */
  override setAT({ accessToken, sessionId, sid }: AT): void {
    if (!accessToken) return;
    const at = { accessToken, sessionId, sid };
    const sent = this.mainService.setAT(at, this.id);
    this.replica.change(at, sent);
    // What the controller refuses must not stay here either.
    sent.catch(() => this.load());
  }

  load(handed?: AccountInfo): Promise<void> {
    return this.replica.load(
      async () => (await this.mainService.getAccountInfo())[0],
      (info) => this.setAttrs(info),
      handed,
    );
  }
}

/** Gives the window its copy of the account, if it acts for the person; it is complete when this ends. */
export async function initRenderer({ kind, windowId, handed }: PageRuntime): Promise<void> {
  if (!PERSON_WINDOWS.includes(kind)) return;
  const account = new RendererAccount(windowId, client.getService(ACCOUNT_SERVICE));
  await account.load(handed[ACCOUNT.name] as AccountInfo | undefined);
  injector.register(ACCOUNT, account);
}
