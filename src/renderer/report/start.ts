import { usageEvents } from '@/common/usageEvents';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { scopedLogger } from '@/framework/renderer';
import type { PageRuntime } from '@/platform/runtime/renderer';

/** The application has started; the device follows as soon as it is known. */
export function reportStart(page: PageRuntime): void {
  usageEvents.reportStartLogIn({ version: runFacts.appVersion, source: page.handed.startSource as number });
  getDeviceId().then(
    (UUID) => usageEvents.reportAddDevice({ UUID }),
    (error: unknown) => scopedLogger('reporter').error('The device could not be told:', error),
  );
}
