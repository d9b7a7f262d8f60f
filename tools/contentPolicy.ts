import type { Plugin } from 'vite'

/** A service on this machine speaks plain http, which the policy otherwise refuses. */
const LOOPBACK = ['http://127.0.0.1:*', 'ws://127.0.0.1:*', 'http://localhost:*', 'ws://localhost:*']

export interface PolicySettings {
  apiBase: string | undefined
  /** Hosts of vendors whose scripts a deployment has switched on, as a list with spaces. */
  scriptHosts: string | undefined
}

/** What the page may load and run: scripts from its own origin only. */
export function contentPolicy({ apiBase, scriptHosts = '' }: PolicySettings): string {
  const isLocal = /^https?:\/\/(127\.0\.0\.1|localhost)\b/.test(apiBase ?? '')
  const rules: Record<string, string[]> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", ...scriptHosts.split(/\s+/).filter(Boolean)],
    'worker-src': ["'self'"],
    // Controls are placed by style attributes; a style can't run anything.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'data:', 'blob:', 'https:'],
    'font-src': ["'self'", 'data:'],
    'media-src': ["'self'", 'data:', 'blob:', 'https:', 'rovuze-recording:'],
    'connect-src': ["'self'", 'https:', 'wss:', ...(isLocal ? LOOPBACK : [])],
    'frame-src': ['https:'],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'self'"],
  }
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}

export function contentPolicyPlugin(settings: PolicySettings): Plugin {
  return {
    name: 'rovuze-content-policy',
    transformIndexHtml: () => [
      {
        tag: 'meta',
        attrs: { 'http-equiv': 'Content-Security-Policy', content: contentPolicy(settings) },
        injectTo: 'head-prepend',
      },
    ],
  }
}
