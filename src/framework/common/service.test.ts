import { expectTypeOf, it } from 'vitest';
import type { AccountInfo, AccountService, AT } from './account';
import type { Remote } from './service';
import type { StoreService } from './stores';

interface Toollets {
  getToolletMap(): Promise<{ id: string }[]>;
  open(id: string, options?: { width: number }): void;
  readonly title: string;
}

/** Holds when the types are checked. */
it('a page sees a service by the types of its interface', () => {
  type Account = Remote<AccountService>;
  expectTypeOf<Account['getAccountInfo']>().toEqualTypeOf<() => Promise<[AccountInfo]>>();
  expectTypeOf<Account['onATUpdated']>().toEqualTypeOf<(handler: (at: AT, senderId: number | null) => void) => void>();
  expectTypeOf<Remote<StoreService>['onMainStoreUpdated']>()
    .parameter(0)
    .toEqualTypeOf<(keyPath: string, value: unknown, senderId: number | null) => void>();
  expectTypeOf<Remote<Toollets>>().toEqualTypeOf<{
    readonly getToolletMap: () => Promise<{ id: string }[]>;
    readonly open: (id: string, options?: { width: number }) => Promise<[void]>;
  }>();
});
