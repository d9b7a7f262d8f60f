import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { useAccountContextStore } from './contextStore'
import { enterpriseInvitationApi } from './invitationApi'
import { currentToken } from '../credentials/currentToken'
import type { EnterpriseInvitation } from './types'
import { useUiStore } from '../ui/uiStore'

const CHECK_INTERVAL_MS = 300_000

/** Invitations to join an organisation, and the dialog that offers them one by one. */
export const useEnterpriseInvitationStore = defineStore('enterpriseInvitation', () => {
  const pendingInvitations = ref<EnterpriseInvitation[]>([])
  const currentIndex = ref(0)
  const invitationsLoading = ref(false)
  const currentInvitation = computed(() => pendingInvitations.value[currentIndex.value] ?? null)
  const pendingInvitationCount = computed(() => pendingInvitations.value.length)

  let lastCheckedAt: number | null = null
  /** The dialog was closed over them. They stay in the account's menu, and are not offered again before the next start. */
  const putOff = new Set<EnterpriseInvitation['id']>()
  /** Raised with every new account, whose list must not receive the answer of the one before. */
  let account = 0

  /** False when there is none that may be offered. */
  function goToOffered(): boolean {
    const index = pendingInvitations.value.findIndex(({ id }) => !putOff.has(id))
    currentIndex.value = Math.max(0, index)
    return index >= 0
  }

  async function load(): Promise<boolean> {
    const askedFor = account
    invitationsLoading.value = true
    try {
      const invitations = (await enterpriseInvitationApi.getPendingInvitations()) ?? []
      if (askedFor !== account) return false
      pendingInvitations.value = invitations.filter(({ expired }) => !expired)
      goToOffered()
      return true
    } catch (error) {
      console.error('[EnterpriseInvitation] the invitations could not be loaded', error)
      return false
    } finally {
      if (askedFor === account) invitationsLoading.value = false
    }
  }

  async function fetchPendingInvitations(): Promise<void> {
    if (!invitationsLoading.value) await load()
  }

  /** Looks for invitations now and then, and offers them. */
  async function checkPendingInvitations(force = false): Promise<void> {
    const isDue = force || lastCheckedAt === null || Date.now() - lastCheckedAt >= CHECK_INTERVAL_MS
    if (!isDue || invitationsLoading.value || currentToken() === null || !(await load())) return
    lastCheckedAt = Date.now()
    if (goToOffered()) useUiStore().showEnterpriseInvitationModal = true
  }

  const remove = (id: EnterpriseInvitation['id']): void => {
    pendingInvitations.value = pendingInvitations.value.filter((invitation) => invitation.id !== id)
  }

  /** The shown invitation was answered: on to the next one. */
  function handleCurrentInvitation(): void {
    if (currentInvitation.value) remove(currentInvitation.value.id)
    useUiStore().showEnterpriseInvitationModal = goToOffered()
  }

  /** Without an answer. */
  function closeInvitationDialog(): void {
    for (const { id } of pendingInvitations.value) putOff.add(id)
    useUiStore().showEnterpriseInvitationModal = false
  }

  async function acceptInvitation(id: EnterpriseInvitation['id']): Promise<void> {
    await enterpriseInvitationApi.acceptInvitation(id)
    remove(id)
    await useAccountContextStore().fetchAccountContexts()
  }

  async function declineInvitation(id: EnterpriseInvitation['id']): Promise<void> {
    await enterpriseInvitationApi.declineInvitation(id)
    remove(id)
  }

  function reset(): void {
    account += 1
    lastCheckedAt = null
    invitationsLoading.value = false
    pendingInvitations.value = []
    currentIndex.value = 0
    putOff.clear()
    closeInvitationDialog()
  }

  return {
    pendingInvitations,
    invitationsLoading,
    currentInvitation,
    pendingInvitationCount,
    checkPendingInvitations,
    fetchPendingInvitations,
    handleCurrentInvitation,
    closeInvitationDialog,
    acceptInvitation,
    declineInvitation,
    reset,
  }
})
