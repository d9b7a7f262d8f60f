/** Who speaks in the paragraphs of a panel: as the host of a task has named them, or as a viewer is told. */
import { computed } from 'vue'
import type { TranscriptParagraph } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import { resolveParagraphSpeaker } from '../speakers/realtimeSpeakers'
import type { PanelProps } from './panelProps'

export function useParagraphSpeakers(host: PanelProps) {
  const task = useTransRecordStore()
  const speakers = computed(() => (host.viewerReadonly ? (host.viewerSpeakers ?? []) : task.speakers))
  return {
    speakers,
    speakerOf(paragraph: TranscriptParagraph) {
      const id = host.viewerReadonly
        ? (paragraph.speaker?.trim() ?? '')
        : resolveParagraphSpeaker(task, paragraph)
      const known = speakers.value.find((one) => one.id === id)
      return { id, name: known?.name || id, color: known?.color ?? '#000000' }
    },
  }
}
