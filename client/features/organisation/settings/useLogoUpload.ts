import { onScopeDispose, ref } from 'vue'
import { useAccountContextStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { LOGO_MAX_BYTES, LOGO_TYPES } from '@shared/service/organisation'
import { fieldsOf } from '@shared/util/record'
import { enterpriseApi } from '../enterpriseApi'

const extensionOf = (name: string): string => name.split('.').at(-1) || 'png'

/** A file's type comes from its name alone. */
async function isPicture(address: string): Promise<boolean> {
  const image = Object.assign(new Image(), { src: address })
  return image.decode().then(
    () => true,
    () => false,
  )
}

/** From a chosen file to the organisation's logo: checked, put into storage, then told to the service. */
export function useLogoUpload(onUploaded: (url: string) => void) {
  const account = useAccountContextStore()
  /** The chosen picture, for as long as it is on its way. */
  const preview = ref<string | null>(null)
  const error = ref('')
  let isGone = false
  onScopeDispose(() => (isGone = true))

  async function send(file: File): Promise<void> {
    const accountContextSnapshot = account.currentEnterpriseAccountId
    const [token, { putObject }] = await Promise.all([
      enterpriseApi.getLogoUploadToken(),
      import('./objectStorage'),
    ])
    const url = await putObject(
      token,
      `${token.uploadPath}${token.fileNamePrefix}.${extensionOf(file.name)}`,
      file,
    )
    await enterpriseApi.updateLogo(url, { accountContextSnapshot })
    onUploaded(url)
    toast.success(t('logo.uploadSuccess'))
  }

  async function upload(file: File): Promise<void> {
    error.value = ''
    if (!LOGO_TYPES.includes(file.type)) error.value = t('logo.invalidFormat')
    else if (file.size > LOGO_MAX_BYTES) error.value = t('logo.fileTooLarge')
    if (error.value) return
    const address = (preview.value = URL.createObjectURL(file))
    try {
      if (await isPicture(address)) await send(file)
      else error.value = t('logo.invalidFormat')
    } catch (failure) {
      const { code, message, status } = fieldsOf(failure)
      console.error('Failed to upload logo:', message, status ?? '')
      error.value = t(code === 'logo.uploadRateLimited' ? code : 'logo.uploadFailed')
      // The line that would have said so went with the tab.
      if (isGone) toast.error(error.value)
    } finally {
      preview.value = null
      URL.revokeObjectURL(address)
    }
  }

  return { preview, error, upload }
}
