import { onScopeDispose, watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { CLASSROOM_EVENTS, CLASSROOM_MAIN_EVENTS } from '../../../common/messages';
import { api } from '../../server/api';

const log = scopedLogger('Port', 'classroom');

/** The list's part for this kind of client. */
const COMPUTER = '2';
/** A message that has reached nobody. */
const NOT_SENT = 1;

async function getToolletsList(): Promise<void> {
  try {
    const { data } = await api.requestToolletsList(COMPUTER);
    runtime.send(CLASSROOM_MAIN_EVENTS.TOOL_LIST, data.toolsList);
  } catch (error) {
    log.error('get toollets List error', error);
  }
}

/** The teaching tools of the open lesson, by their names in the active language. */
export function useToollets(): void {
  watch(() => i18n.locale, getToolletsList, { immediate: true });
  for (const end of [
    runtime.on(CLASSROOM_EVENTS.TOOL_FAILED, () => toast(i18n.t('KVT_LiveToollet_OpenFailed'), 'error')),
    runtime.on(CLASSROOM_EVENTS.TOOL_MESSAGE, ({ channel, meta: { toolId = '', messageId = '' } }) => {
      if (channel === 'Toollet.forceClose') return;
      runtime.send(CLASSROOM_MAIN_EVENTS.TOOL_REPLY, { code: NOT_SENT, toolId, messageId, studentsTotal: 0 });
    }),
  ]) {
    onScopeDispose(end);
  }
}
