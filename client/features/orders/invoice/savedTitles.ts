/** The titles as the service holds them. */
import type { BuyerKind } from '@shared/service/invoices'
import { failureText, outcomeOf } from '@/core/http'
import { toast } from '@/kit/toast'
import { invoiceApi } from './invoiceApi'
import type { InvoiceSession } from './session'
import { buyerFields, type InvoiceTitleEntry, isSameTitle, type TitleDraft, toTitleEntry } from './titleRules'

export function createSavedTitles({ accountType }: InvoiceSession) {
  async function readAll(options?: { showError: boolean }): Promise<InvoiceTitleEntry[]> {
    return (await invoiceApi.getTitles(accountType(), options)).map(toTitleEntry)
  }

  // Creates without an `id` and updates with one.
  async function send(
    title: TitleDraft,
    buyerKind: BuyerKind,
    id?: InvoiceTitleEntry['id'],
  ): Promise<InvoiceTitleEntry> {
    const body = {
      ...buyerFields(title, buyerKind),
      accountType: accountType(),
      defaultFlag: title.isDefault,
    }
    const saved = await (id === undefined ? invoiceApi.createTitle(body) : invoiceApi.updateTitle(id, body))
    // An answer may leave out the kind of buyer; the one just sent then stands in, so the entry
    // doesn't lose it.
    return toTitleEntry({ ...saved, buyerKind: saved.buyerKind ?? buyerKind })
  }

  return {
    readAll,
    update: send,
    /** Nobody can take away what was added twice, so a title that arrived without an answer is found again. */
    async add(
      title: TitleDraft,
      buyerKind: BuyerKind,
      known: readonly InvoiceTitleEntry[],
    ): Promise<InvoiceTitleEntry> {
      const findIn = (all: readonly InvoiceTitleEntry[]) => all.find((one) => isSameTitle(one, title))
      // A match in `known` is returned without any request, so the list should be fresh. The
      // editor reads all titles just before it calls this.
      const earlier = findIn(known)
      if (earlier) return earlier
      try {
        return await send(title, buyerKind)
      } catch (error) {
        // After a refusal there is nothing to find. After any other failure the titles are read
        // again; if that fails too, the title counts as not arrived and the first error is the one
        // shown.
        const arrived =
          outcomeOf(error) !== 'refused' && findIn(await readAll({ showError: false }).catch(() => []))
        if (arrived) return arrived
        toast.error(failureText(error))
        // Thrown on after the message, so that the editor stops there and keeps its draft.
        throw error
      }
    },
  }
}
