/*
 * Sorts a failed desktop capture into one of a few fixed buckets, and flattens the constraints
 * that asked for it into diagnostic fields. Both exported functions take unknown values and test
 * their shape first, so an odd input ends in a fallback value. Source ids are reported as a type,
 * a hash and a match flag instead of as text.
 */
import { isRecord } from '@shared/util/record'
import { hashDiagnosticValue } from '@/core/diagnostics'
import { isPermissionRefusal, nameOf } from '../failures'
import { describeCaptureError } from '../pcm/captureError'
import type { DiagnosticProperties } from '../types'

export type WindowsCaptureErrorBucket =
  | 'permission_denied'
  | 'no_source'
  | 'video_source_unreadable'
  | 'audio_source_unreadable'
  | 'source_unreadable'
  | 'unknown'

export function getCaptureErrorBucket(error: unknown): WindowsCaptureErrorBucket {
  // An error without a description becomes an empty string, which contains none of the phrases
  // below, so its name alone decides.
  const message = describeCaptureError(error)?.toLowerCase() ?? ''
  // A refusal wins over the text: a refused request whose message also says "not found" still
  // counts as permission_denied.
  if (isPermissionRefusal(error)) return 'permission_denied'
  const notFound = nameOf(error) === 'NotFoundError'
  if (notFound || message.includes('not found') || message.includes('no source')) return 'no_source'
  // The phrases below count for a NotReadableError alone; another error that mentions a video
  // source stays unknown.
  if (nameOf(error) !== 'NotReadableError') return 'unknown'
  if (message.includes('video source')) return 'video_source_unreadable'
  return message.includes('audio source') ? 'audio_source_unreadable' : 'source_unreadable'
}

type Fields = Record<string, unknown>

/** One half of a capture request: its mandatory part where it has one. */
function readPart(constraints: Fields, part: 'audio' | 'video'): Fields | undefined {
  // A bare true or false is no record, so it counts as no part. Where mandatory is a record,
  // fields beside it are ignored.
  const value = constraints[part]
  if (!isRecord(value)) return undefined
  return isRecord(value.mandatory) ? value.mandatory : value
}

const readText = (fields: Fields | undefined, name: string): string | null => {
  const value = fields?.[name]
  return typeof value === 'string' ? value : null
}

function getSourceIdType(id: string | null): 'screen' | 'window' | 'unknown' | 'none' {
  if (!id) return 'none'
  if (id.startsWith('screen:')) return 'screen'
  return id.startsWith('window:') ? 'window' : 'unknown'
}

function readFixedSize(video: Fields | undefined): string | null {
  const { minWidth, maxWidth, minHeight, maxHeight } = video ?? {}
  const isFixed = typeof minWidth === 'number' && typeof minHeight === 'number'
  // Equal bounds on both axes count as a size: 1920 to 1920 by 1080 to 1080 gives "1920x1080",
  // while a width from 1280 to 1920 gives null.
  return isFixed && minWidth === maxWidth && minHeight === maxHeight ? `${minWidth}x${minHeight}` : null
}

/** Flat fields that say what a desktop capture asked for, without naming the source. */
export function describeDesktopConstraints(constraints: unknown): DiagnosticProperties {
  if (!isRecord(constraints)) return { desktop_constraints_exists: false }
  const audio = readPart(constraints, 'audio')
  const video = readPart(constraints, 'video')
  const audioId = readText(audio, 'chromeMediaSourceId')
  const videoId = readText(video, 'chromeMediaSourceId')
  return {
    desktop_constraints_exists: true,
    desktop_constraints_has_audio: audio !== undefined,
    desktop_constraints_has_video: video !== undefined,
    desktop_audio_media_source: readText(audio, 'chromeMediaSource'),
    desktop_video_media_source: readText(video, 'chromeMediaSource'),
    desktop_audio_source_id_type: getSourceIdType(audioId),
    desktop_video_source_id_type: getSourceIdType(videoId),
    desktop_audio_source_id_hash: hashDiagnosticValue(audioId),
    desktop_video_source_id_hash: hashDiagnosticValue(videoId),
    desktop_audio_video_source_id_match: audioId && videoId ? audioId === videoId : null,
    desktop_constraints_video_size: readFixedSize(video),
  }
}
