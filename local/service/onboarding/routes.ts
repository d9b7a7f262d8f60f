/*
 * Serves a trial over HTTP from its creation to its claim by an account. A session's token is
 * handed out once, on creation, and every later call must bring it in a header, which `inSession`
 * checks before the route's own work starts. `resolve` trades the session for a ticket to the
 * trial socket, and the socket fills in the sentences that `tts` and the session's view read
 * afterwards. A claim needs an account as well, and the revision from a preview that still holds;
 * it then removes the session.
 */
import { createHash } from 'node:crypto'
import * as calls from '../../../src/shared/service/onboarding'
import { changeAssistant, recordOf } from '../areas/assistant'
import { serve } from '../contract'
import type { Answer, Call, Handler, Routes } from '../http'
import { assistantOf, type AssistantSettings } from '../keywords'
import { synthesize } from '../speech/synthesize'
import type { World } from '../world'
import { generateContent } from './content'
import { createSession, issueTicket, type TrialSession, trialSessions } from './sessions'
import { TRIAL_SOCKET_ENDPOINT } from './socket'

const MODEL = '1.1'

type SessionCall = Call<unknown, 'id', never>

/** The trial's refusals are named by a word. */
const refusal = (status: number, code: string) => ({
  plain: JSON.stringify({ success: false, code }),
  type: 'application/json',
  status,
})
const UNAUTHORIZED = refusal(401, 'trial_unauthorized')

/**
 * What a client may see of its session. The token stays out, and only the creating route adds it.
 * The time left is rounded because the sound is counted by bytes and can leave fractions of a
 * millisecond.
 */
function viewOf({ id, sourceLanguage, targetLanguage, closed, remainingMs, sentences }: TrialSession) {
  const time = { closed, remainingMs: Math.round(remainingMs) }
  return { id, sourceLanguage, targetLanguage, ...time, model: MODEL, content: { sentences } }
}

/** What the account would have after the claim. The revision changes with it. */
function previewOf(account: AssistantSettings, { knowledge }: TrialSession) {
  // The account's keywords are one string and the trial's are a list, so 'a, b' and ['c'] become
  // 'a, b, c'; empty entries fall out. A context that the account already contains isn't appended
  // again, and an empty one counts as contained.
  const { keywords, context } = recordOf(account)
  const merged = {
    keywords: [keywords, ...knowledge.keywords].filter(Boolean).join(', '),
    context: context.includes(knowledge.context) ? context : `${context}\n\n${knowledge.context}`.trim(),
  }
  // The hash covers only the merged result, so it stays the same between two calls unless a change
  // to the account or to the trial's knowledge alters that result.
  return { ...merged, revision: createHash('sha256').update(JSON.stringify(merged)).digest('hex') }
}

/** The trial before the sign-in, and its claim by an account afterwards. */
export function onboardingRoutes(world: World): Routes {
  // Wraps a handler so that it runs only for a live session and its own token. An unknown id, an
  // expired session and a wrong token all get the same answer. The header's name is put in lower
  // case because Node lists incoming headers that way.
  function inSession<Given extends SessionCall, Data>(
    act: (session: TrialSession, call: Given) => NoInfer<Answer<Data> | Promise<Answer<Data>>>,
  ): Handler<Given, Data> {
    return (call) => {
      const session = trialSessions(world).get(call.params.id)
      const token = call.headers[calls.ONBOARDING_TOKEN_HEADER.toLowerCase()]
      return session && session.token === token ? act(session, call) : UNAUTHORIZED
    }
  }

  // The signed-in account behind a call, which is separate from the trial's token; null when the
  // authorization header yields no claims.
  function accountOf(call: SessionCall): AssistantSettings | null {
    const claims = world.claims(call.headers.authorization)
    return claims && assistantOf(world, claims.id)
  }

  return serve(calls, {
    'POST /onboarding/sessions': ({ body }) => {
      // Both refusals come before `createSession`, so a refused client leaves no session behind.
      if (world.settings.trial === 'disabled') return refusal(403, 'trial_disabled')
      if (world.settings.trial === 'deviceLimit') return refusal(429, 'device_trial_limit')
      const session = createSession(world, body.sourceLanguage, body.targetLanguage)
      return { data: { ...viewOf(session), token: session.token } }
    },
    'GET /onboarding/sessions/{id}': inSession((session) => ({ data: viewOf(session) })),
    'POST /onboarding/sessions/{id}/content': inSession((session, { body }) => ({
      data: generateContent(session, body.field, body.background),
    })),
    'PUT /onboarding/sessions/{id}/knowledge': inSession((session, { body }) => {
      session.knowledge = { keywords: body.keywords, context: body.context }
      return {}
    }),
    'POST /onboarding/sessions/{id}/resolve': inSession((session) =>
      session.closed || session.remainingMs <= 0
        ? refusal(410, 'trial_exhausted')
        : { data: { model: MODEL, wsEndpoint: TRIAL_SOCKET_ENDPOINT, ticket: issueTicket(session) } },
    ),
    'POST /onboarding/sessions/{id}/tts': inSession(async (session, { body }) => {
      // Sentences are kept by id, and one that was heard but not translated yet has no
      // `targetText`. It is refused just like an unknown id.
      const text = session.sentences[body.sentenceId]?.targetText
      if (!text) return refusal(404, 'trial_unavailable')
      const speech = await synthesize(world, { text, language: session.targetLanguage })
      return { data: { audio: speech.audioDataBase64 } }
    }),
    'POST /onboarding/sessions/{id}/finish': inSession((session) => {
      // This stops new tickets through `resolve`. A socket that is already open notices it with
      // the next sound that arrives.
      session.closed = true
      return {}
    }),
    'POST /onboarding/sessions/{id}/experiment-completion': inSession(() => ({})),
    'POST /onboarding/sessions/{id}/claim-preview': inSession((session, call) => {
      const account = accountOf(call)
      return account ? { data: previewOf(account, session) } : UNAUTHORIZED
    }),
    'POST /onboarding/sessions/{id}/claim': inSession((session, call) => {
      const account = accountOf(call)
      if (!account) return UNAUTHORIZED
      const { revision, saveKnowledge, keywords, context } = call.body
      // The preview is worked out anew here. If the account's settings or the trial's knowledge
      // have changed the result since the client saw it, the claim is refused before anything is
      // written.
      if (revision !== previewOf(account, session).revision) return refusal(409, 'knowledge_changed')
      // What is saved is the text sent with the claim, not the merged preview, so the user's edits
      // count.
      if (saveKnowledge) changeAssistant(account, { isActivated: true, keywords, context })
      // The session goes even when the knowledge wasn't saved. A second claim therefore finds no
      // session and is answered as unauthorized.
      trialSessions(world).delete(session.id)
      return {}
    }),
  })
}
