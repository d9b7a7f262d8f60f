/*
 * Runs the persistence plugin with a small store on local storage, and plays the other window by
 * hand: one helper changes the record behind the store's back, another announces the change.
 * Opening the store again builds a new Pinia over the same storage, which stands for a reload.
 * Direct assignments reach the save only in the next flush, so the tests await a tick after them.
 */
import { createPinia, defineStore, disposePinia, type Pinia } from 'pinia'
import { createApp, nextTick, ref } from 'vue'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createPersistence } from './persistence'

const useNotes = defineStore(
  'notes',
  () => ({ title: ref(''), lines: ref<string[]>([]), owner: ref<string | null>(null), draft: ref('') }),
  {
    persist: {
      pick: ['title', 'lines', 'owner'],
      // The defaults come first, so a field that the record lacks is reset instead of keeping its
      // old value.
      restore: (record, store) => Object.assign(store, { title: '', lines: [], owner: null }, record),
    },
  },
)

let pinia: Pinia
const open = () => {
  pinia = createPinia().use(createPersistence())
  createApp({}).use(pinia)
  return useNotes()
}
const stored = () => JSON.parse(localStorage.getItem('notes') ?? 'null')
const writeElsewhere = (record: object): void => localStorage.setItem('notes', JSON.stringify(record))
/**
 * Browsers don't send this event to the window that wrote, so it is dispatched by hand; the plugin
 * takes only the key from it and reads the record itself.
 */
const fireStorageEvent = (): boolean => window.dispatchEvent(new StorageEvent('storage', { key: 'notes' }))

afterEach(() => {
  // Stops the store's scope and with it the storage listener, or this store would react to the
  // next test's events.
  disposePinia(pinia)
  localStorage.clear()
  vi.restoreAllMocks()
})

describe('a store that declares persistence', () => {
  it('keeps the picked fields', async () => {
    const notes = open()
    notes.$patch({ title: 'a', lines: ['1'], draft: 'x' })
    await nextTick()
    expect(stored()).toEqual({ title: 'a', lines: ['1'], owner: null })
    disposePinia(pinia)
    expect(open()).toMatchObject({ title: 'a', lines: ['1'], draft: '' })
  })

  it.each(['{"tit', '["x"]', 'null', '"x"'])('takes nothing from %s', (text) => {
    localStorage.setItem('notes', text)
    const { $state } = open()
    expect($state).toEqual({ title: '', lines: [], owner: null, draft: '' })
  })

  it('follows other windows, and gives way to the one that was faster', async () => {
    const notes = open()
    writeElsewhere({ title: 'theirs', lines: [], owner: 'them' })
    fireStorageEvent()
    expect(notes.owner).toBe('them')

    // Not saved yet: when the save runs, it finds a stored record it doesn't know, takes that
    // over, and "mine" is lost.
    notes.title = 'mine'
    writeElsewhere({ title: 'newer', lines: ['n'], owner: null })
    await nextTick()
    fireStorageEvent()
    expect(notes).toMatchObject({ title: 'newer', lines: ['n'] })
    expect(stored().title).toBe('newer')

    notes.title = 'later'
    await nextTick()
    // The event for what the other window wrote before arrives after our own word.
    fireStorageEvent()
    expect([notes.title, stored().title]).toEqual(['later', 'later'])
  })
})
