/** Opens the client's stores in the window that loads this module, on a service that answers at once. */
import axios, { AxiosHeaders } from 'axios'
import { createPinia } from 'pinia'
import { createApp, ref } from 'vue'
import { initAuthCredentialStore } from '../../credentials/start'
import { meetingPort } from '../../meeting'
import { connectPort } from '@/core/port'
import { useAuthStore } from '../authStore'
import { useAccountContextStore } from '../contextStore'
import { createPersistence } from '../persistence'

/**
 * Three parts joined by dots, of which only the middle one carries data; answer() decodes that
 * part again.
 */
const encode = (claims: object): string => `h.${btoa(JSON.stringify(claims))}.s`

/** The token tells the service who asks, and the sign-in proof is simply the user's id. */
function answer(url: string, authorization: string, body: string): unknown {
  // The new sid makes each sign-in yield a different token, even for the same user.
  if (url.endsWith('/google/login')) {
    return encode({ id: JSON.parse(body).credential, region: 'global', sid: crypto.randomUUID() })
  }
  // Without a token the id stays an empty string and nothing is parsed. Text before the first dot,
  // such as a scheme name, doesn't matter to the split.
  const id = authorization && JSON.parse(atob(authorization.split('.')[1] ?? '')).id
  if (url.endsWith('/user/info')) return { id, nickname: `user ${id}` }
  // Any other address succeeds with null as its data.
  if (!url.endsWith('/account_contexts')) return null
  const own = { contextType: 'enterprise', enterpriseAccountId: `org of ${id}` }
  return {
    currentContextType: 'personal',
    currentEnterpriseAccountId: null,
    contexts: [{ contextType: 'personal' }, own],
    hasEnterpriseAccount: true,
  }
}

export async function openClient() {
  // Requests that use these defaults are answered in this window and never reach the network.
  axios.defaults.adapter = async (config) => ({
    status: 200,
    statusText: '',
    headers: new AxiosHeaders(),
    config,
    data: {
      success: true,
      data: answer(
        String(config.url),
        String(config.headers.get('Authorization') ?? ''),
        String(config.data),
      ),
    },
  })
  // Comes before the stores, because a session reads the stored credentials at the moment it is
  // created.
  await initAuthCredentialStore()
  const pinia = createPinia().use(createPersistence())
  createApp({}).use(pinia)
  const auth = useAuthStore(pinia)
  const workspace = useAccountContextStore(pinia)
  const isInMeeting = ref(false)
  // Passed as a function that reads the ref, so a test can enter or leave a meeting after the port
  // is connected.
  connectPort(meetingPort, { isInMeeting: () => isInMeeting.value })
  return {
    isInMeeting,
    auth,
    workspace,
    // Plain values read at the moment of the call: call it again after a change.
    see: () => ({
      user: auth.user?.nickname ?? null,
      method: auth.lastLoginMethod,
      workspace: workspace.currentEnterpriseAccountId,
      workspaces: workspace.contexts.length,
    }),
  }
}

export type Client = Awaited<ReturnType<typeof openClient>>
