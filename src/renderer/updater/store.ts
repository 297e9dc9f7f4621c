import { defineStore } from 'pinia';
import { reactive, ref } from 'vue';
import type { DownloadProgress } from '@/common/updater';

/** What the update dialog and the settings show of the updater. */
export const useUpdaterStore = defineStore('updater', () => {
  /** A check is running. */
  const ischeckingOrvaneUpdate = ref(false);
  /** The person has asked for the update that is offered. */
  const isDownloading = ref(false);
  const updaterInfo = reactive({
    show: false,
    newVersion: '',
    total: 0,
    transferred: 0,
    percent: 0,
    /** Lines by language code. */
    releaseNotes: {} as Record<string, string[]>,
  });

  return {
    ischeckingOrvaneUpdate,
    isDownloading,
    updaterInfo,
    checkUpdate(flag = true) {
      ischeckingOrvaneUpdate.value = flag;
    },
    showAvailableUpdate(flag = true) {
      updaterInfo.show = flag;
    },
    setNewVersion(version: string) {
      updaterInfo.newVersion = version;
    },
    setUpdatesDownloadProgress({ total, transferred, percent }: DownloadProgress) {
      Object.assign(updaterInfo, { total, transferred, percent });
    },
    downloadUpdatesComplete() {
      updaterInfo.percent = 100;
    },
    setNewVersionReleaseNotes(notes: Record<string, string[]>) {
      updaterInfo.releaseNotes = notes;
    },
  };
});
