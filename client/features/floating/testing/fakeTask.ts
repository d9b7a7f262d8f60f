import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'

/** As much of the task's store as the subtitles read. The real one allows no status without a service. */
export const useTransRecordStore = defineStore('transRecord', () => ({
  taskStatus: ref('idle'),
  canPause: ref(false),
  sentenceList: shallowRef([]),
  pauseTransTask: (): void => undefined,
  recoverAllTtsPlayback: (): void => undefined,
}))
