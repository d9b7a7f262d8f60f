import { type MaybeRefOrGetter, type Ref, ref, toValue, watch } from 'vue'
import { createQrDataUrl } from './encode'

/** The QR image of a text that may change; empty while there is none. A failure is logged under the tag. */
export function useQrImage(text: MaybeRefOrGetter<string>, logTag: string): Readonly<Ref<string>> {
  const image = ref('')
  watch(
    () => toValue(text),
    async (wanted, _before, onCleanup) => {
      let isCurrent = true
      onCleanup(() => (isCurrent = false))
      image.value = ''
      if (!wanted) return
      try {
        const encoded = await createQrDataUrl(wanted)
        if (isCurrent) image.value = encoded
      } catch (error) {
        console.error(`[${logTag}] Failed to generate QR code`, error)
      }
    },
    { immediate: true },
  )
  return image
}
