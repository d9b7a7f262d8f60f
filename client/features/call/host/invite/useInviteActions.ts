/*
 * Lets the host pass on an invitation by copying the link or the full text, through the system's
 * share dialog or through WhatsApp. The four actions go through copy or share, which bring the
 * clock up to date with tick and go on only if isValid still holds. secondsLeft and isValid follow
 * from that clock and the props. When isOpen or isValid changes, the error and the marks for what
 * was copied are cleared.
 */
import { refAutoReset } from '@vueuse/core'
import { computed, type Ref, ref, watch } from 'vue'
import type { CallLinkSession } from '@shared/service/call'
import { copyTextWithFeedback } from '@/kit'
import { type MessageKey, t } from '@/locales'
import { getLanguageDisplayName } from '@/realtime/catalogue'
import { useSecondClock } from '../../controls/useSecondClock'
import {
  canShareInvite,
  fullInvitation,
  inviteSecondsLeft,
  openWhatsAppInvite,
  shareInviteText,
} from './invitation'

const COPIED_MS = 2000

export interface InviteProps {
  shareUrl: string
  session: CallLinkSession | null
  canInvite: boolean
}

/**
 * Object() wraps whatever was thrown, so that even null or undefined can be asked for a name
 * without a second error.
 */
const isDismissal = (error: unknown): boolean => Object(error).name === 'AbortError'

/** What the invitation's dialog does. Every action looks at the clock first: a page that slept is behind. */
export function useInviteActions(props: InviteProps, isOpen: Readonly<Ref<boolean>>) {
  const { now, tick } = useSecondClock(() => isOpen.value)
  // Both marks fall back to false by themselves after COPIED_MS.
  const isLinkCopied = refAutoReset(false, COPIED_MS)
  const isInvitationCopied = refAutoReset(false, COPIED_MS)
  const isSharing = ref(false)
  const errorKey = ref<MessageKey | ''>('')

  const secondsLeft = computed(() => inviteSecondsLeft(props.session?.expiresAt, now.value))
  /** Stays as it was while the dialog fades: a guest who rings has closed it, not spoilt it. */
  const isValid = computed<boolean>((before) =>
    isOpen.value || before === undefined
      ? canShareInvite(props.canInvite, props.session, props.shareUrl, now.value)
      : before,
  )

  // Minutes are rounded down, so 119 seconds left still read as 1 minute, and below 60 seconds the
  // text without a number is used.
  function message(): string {
    const { hostLang = '', guestLang = '' } = props.session ?? {}
    const minutes = Math.floor(secondsLeft.value / 60)
    return [
      t('callLink.inviteMessage', {
        hostLang: getLanguageDisplayName(hostLang),
        guestLang: getLanguageDisplayName(guestLang),
      }),
      minutes < 1 ? t('callLink.inviteExpiresSoon') : t('callLink.inviteExpires', { minutes }, minutes),
    ].join('\n')
  }
  const invitation = (): string => fullInvitation(message(), props.shareUrl)

  // The text comes as a function because it must be built after tick; a ready string could name
  // minutes that passed while the page slept. The mark is set only if copying has succeeded.
  async function copy(text: () => string, isCopied: Ref<boolean>): Promise<void> {
    tick()
    if (isValid.value && (await copyTextWithFeedback(text()))) isCopied.value = true
  }

  // Only one share runs at a time: while isSharing is set, a further press does nothing. failureOf
  // may answer '' for an error that needs no message.
  async function share(handOver: () => Promise<unknown>, failureOf: (error: unknown) => MessageKey | '') {
    tick()
    if (!isValid.value || isSharing.value) return
    // Remembered because the share dialog can stay open for long. An error that comes back after
    // the link has changed, the invitation has run out or the dialog has closed is dropped, as it
    // would stand beside the wrong invitation.
    const link = props.shareUrl
    isSharing.value = true
    errorKey.value = ''
    try {
      await handOver()
    } catch (error) {
      if (isOpen.value && isValid.value && props.shareUrl === link) errorKey.value = failureOf(error)
    } finally {
      isSharing.value = false
    }
  }

  // Error and marks belong to one opening of the dialog and one state of the invitation, so a
  // reopened dialog starts without them.
  watch([isOpen, isValid], () => {
    errorKey.value = ''
    isLinkCopied.value = isInvitationCopied.value = false
  })

  return {
    secondsLeft,
    isValid,
    isLinkCopied,
    isInvitationCopied,
    isSharing,
    errorKey,
    copyLink: () => copy(() => props.shareUrl, isLinkCopied),
    copyInvitation: () => copy(invitation, isInvitationCopied),
    // A share that the host dismisses is no failure and leaves the error empty.
    shareBySystem: () =>
      share(
        () => shareInviteText(t('callLink.inviteTitle'), message(), props.shareUrl),
        (error) => (isDismissal(error) ? '' : 'callLink.systemShareFailed'),
      ),
    shareToWhatsApp: () =>
      share(
        () => openWhatsAppInvite(invitation()),
        () => 'callLink.whatsAppOpenFailed',
      ),
  }
}
