/*
 * Parses raw requests with the service's own schema, turns them into rows, and checks label and
 * colour together. The two come from different fields: progress, where there is any, gives the
 * label and `status` the colour. So a request with status 1 may read "Issued" and still be
 * coloured as processing.
 */
import * as v from 'valibot'
import { expect, it } from 'vitest'
import { getRequestDetail } from '@shared/service/invoices'
import { t } from '@/locales'
import { invoiceProgressKey, toRequestRow } from './rows'

it.each([
  [{ progress: { paused: true, stage: 'INVALIDATED' } }, 'Processing paused', 'processing'],
  [{ progress: { needsAttention: true, stage: 'INVALIDATED' } }, 'Invoice invalidated', 'processing'],
  [{ progress: { needsAttention: true, stage: 'ISSUED' } }, 'Needs assistance', 'processing'],
  [{ status: 1, progress: { stage: 'ISSUED' } }, 'Issued', 'processing'],
  [{ status: 2, progress: { stage: 'A_NEW_STAGE' } }, 'Submission result unconfirmed', 'issued'],
  [{ status: 3, progress: null }, 'Failed', 'failed'],
])('labels the request %j "%s", in the colour of %s', (fields, label, state) => {
  const row = toRequestRow(v.parse(getRequestDetail.answer, { id: 1, ...fields }))
  expect([t(invoiceProgressKey(row)), row.status]).toEqual([label, state])
})
