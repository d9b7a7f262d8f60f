import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import type { ServiceCallOptions } from '@/core/http'
import type { AiConfigRecord } from '../api/aiConfigApi'
import { createEnterpriseKnowledge } from './enterpriseKnowledge'
import { createPersonalKeywords } from './personalKeywords'
import { createPersonalSettings } from './personalSettings'

const LOAD_AFTER_SIGN_IN_MS = 100

/** What the AI assistant knows: the user's keywords and context, and those of their organisation. */
export const useAiConfigStore = defineStore('aiConfig', () => {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const user = (): string | null => auth.identityKey
  const keywords = createPersonalKeywords(user)
  const settings = createPersonalSettings(user)
  const enterprise = createEnterpriseKnowledge(user)
  const { aiAssistantEnabled, context } = settings.exposed
  const { enterpriseEnabled, enterpriseKeywords, enterpriseContext } = enterprise.exposed

  /** The record has been asked for, with or without success. */
  const keywordLearningLoaded = ref(false)
  const signIn = createLatest()
  let isRead = false
  let loading: Promise<void> | undefined
  let loadTimer: ReturnType<typeof setTimeout> | undefined

  async function load(how?: ServiceCallOptions): Promise<void> {
    const isCurrent = signIn.hold()
    const adopt = settings.expectRecord()
    const record = await keywords.readRecord(how).catch((error: unknown) => {
      console.warn('[AiConfig] The settings were not loaded:', error)
    })
    if (!isCurrent()) return
    if (record) {
      adopt(record)
      // An earlier visit may have left something unsaved.
      if (!isRead) void settings.exposed.saveAiConfigToServer()
      isRead = true
    }
    keywordLearningLoaded.value = true
    loading = undefined
  }

  async function initAiConfigFromServer(how?: ServiceCallOptions): Promise<void> {
    clearTimeout(loadTimer)
    keywordLearningLoaded.value = false
    if (user() !== null) await (loading ??= load(how))
  }

  const usesEnterprise = computed(() => account.isEnterpriseContext && enterpriseEnabled.value)

  /**
   * Reads anew what a task or the editor needs, since other windows and devices change it too. Waits only for
   * what is still missing, also after a failure. Never rejects.
   */
  async function ensureLoaded(how?: ServiceCallOptions): Promise<void> {
    if (user() === null) return
    const isKnown = isRead
    const own = isKnown ? (loading ??= load(how)) : initAiConfigFromServer(how)
    const isSharedKnown = enterprise.exposed.enterpriseConfigLoaded.value
    const shared = usesEnterprise.value && enterprise.exposed.refreshEnterpriseAiConfig()
    await Promise.all([isKnown || own, isSharedKnown || shared])
  }

  function applyAiConfig(record: AiConfigRecord): void {
    keywords.exposed.applyKeywords(record)
    settings.adopt(record)
  }

  function resetAiConfig(): void {
    signIn.cancel()
    clearTimeout(loadTimer)
    loading = undefined
    isRead = false
    keywordLearningLoaded.value = false
    for (const part of [keywords, settings, enterprise]) part.reset()
  }

  function followUser(): void {
    resetAiConfig()
    if (user() === null) return
    settings.resume()
    loadTimer = setTimeout(initAiConfigFromServer, LOAD_AFTER_SIGN_IN_MS)
  }
  watch(user, followUser, { flush: 'sync', immediate: true })
  // Not at once: the workspaces of the account before are forgotten first.
  watch(user, (current) => current && enterprise.exposed.restoreKnowledgeBasePreference(), {
    immediate: true,
  })
  onScopeDispose(() => clearTimeout(loadTimer))

  const joinActive = (own: string, shared: string, separator: string): string =>
    [aiAssistantEnabled.value && own, usesEnterprise.value && shared].filter(Boolean).join(separator)

  return {
    ...keywords.exposed,
    ...settings.exposed,
    ...enterprise.exposed,
    keywordLearningLoaded,
    activeKeywords: computed(() =>
      joinActive(keywords.exposed.aiKeywords.value, enterpriseKeywords.value, ','),
    ),
    activeContext: computed(() => joinActive(context.value, enterpriseContext.value, '\n')),
    isAnyConfigActive: computed(() => aiAssistantEnabled.value || usesEnterprise.value),
    initAiConfigFromServer,
    ensureLoaded,
    /** Takes over a record that was saved elsewhere. */
    applyAiConfig,
    resetAiConfig,
  }
})
