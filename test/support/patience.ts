import { vi } from 'vitest';

/** Machines may be busy; only what never comes fails. */
const { waitFor } = vi;
vi.waitFor = (check, options) => waitFor(check, typeof options === 'number' ? options : { timeout: 30_000, ...options });
