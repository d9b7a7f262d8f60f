/** Carries the ids of dragged records from a row to a folder, the star or the main list. */
import * as v from 'valibot'

const TASK_IDS = 'application/x-task-ids'
const DRAG_OVER = 'drag-over'

const targetOf = (event: DragEvent): HTMLElement => event.currentTarget as HTMLElement

function parseIds(data: string): number[] | null {
  try {
    return v.parse(v.array(v.number()), JSON.parse(data))
  } catch {
    // Anything can be dragged in from outside.
    return null
  }
}

function onDragStart({ dataTransfer }: DragEvent, ids: number[]): void {
  if (!dataTransfer) return
  dataTransfer.setData(TASK_IDS, JSON.stringify(ids))
  dataTransfer.effectAllowed = 'move'
}

function onDragOver(event: DragEvent): void {
  if (!event.dataTransfer?.types.includes(TASK_IDS)) return
  event.preventDefault()
  targetOf(event).classList.add(DRAG_OVER)
}

const onDragLeave = (event: DragEvent): void => targetOf(event).classList.remove(DRAG_OVER)

function onDrop(event: DragEvent): number[] | null {
  event.preventDefault()
  onDragLeave(event)
  return parseIds(event.dataTransfer?.getData(TASK_IDS) ?? '')
}

/** The listeners of an element that takes records, for `v-on`. */
const dropTarget = (take: (ids: number[]) => void) => ({
  dragover: onDragOver,
  dragleave: onDragLeave,
  drop(event: DragEvent): void {
    const ids = onDrop(event)
    if (ids?.length) take(ids)
  },
})

export const useRecordDragAndDrop = () => ({ onDragStart, onDragOver, onDragLeave, onDrop, dropTarget })
