/** What an open record asks for: its speakers' profiles, its sharing, its summaries and its files. */
import * as calls from '../../../src/shared/service/recordDetail'
import { signedIn } from '../access'
import { serve } from '../contract'
import type { Answer, Routes } from '../http'
import type { TaskOwner } from '../live/task'
import { speakersOf } from '../speakers'
import type { World } from '../world'
import { invalid, meetingFor, ofRecord, ownerOf } from './access'
import { isProfileEdit, saveProfile } from './edits'
import { exportRoutes } from './exports'
import { allGrants } from './grants'
import type { Meeting } from './meetings'
import { summaryRoutes } from './summaries'

/**
 * Routes are spread in order, so a later entry would replace an earlier one with the same key.
 */
export function detailRoutes(world: World): Routes {
  // Looks up the meetings for the whole batch and checks each profile before the first write, so
  // one bad entry leaves the store untouched. A refused meeting is told from a found one by its
  // 'code' property, and the first refusal is the answer, ahead of any complaint about a profile.
  function saveProfiles(owner: TaskOwner, profiles: calls.TaskSpeakerProfile[]): Answer {
    const found = profiles.map(({ transTaskId = 0 }) => meetingFor(world, owner, transTaskId))
    const refusal = found.find((one) => 'code' in one)
    if (refusal) return refusal
    if (!profiles.every(isProfileEdit)) return invalid('Invalid speaker')
    for (const profile of profiles) saveProfile(world, profile.transTaskId!, profile)
    return { data: true }
  }

  // Sharing is on unless the id stands in the withdrawn set, so a record that was never toggled
  // counts as shared. It can be switched only for a speech_share meeting that has ended.
  const sharingOf = ({ id, scenarioCode, endedAt }: Meeting): calls.RecordSharing => ({
    enabled: !allGrants(world).withdrawnTaskIds.has(id),
    canToggle: scenarioCode === 'speech_share' && endedAt > 0,
  })

  return {
    ...summaryRoutes(world),
    ...exportRoutes(world),
    ...serve(calls, {
      'GET /trans_task_speaker_profile/list/{id}': ofRecord(world, ({ id }) => ({
        data: speakersOf(world, id).profiles.map((profile) => ({ ...profile, transTaskId: id })),
      })),
      'POST /trans_task_speaker_profile/save': signedIn(world, (call, user) =>
        saveProfiles(ownerOf(call, user), [call.body]),
      ),
      'POST /trans_task_speaker_profile/batch_save': signedIn(world, (call, user) =>
        saveProfiles(ownerOf(call, user), call.body),
      ),
      'DELETE /trans_task_speaker_profile/delete_by_task/{id}': ofRecord(world, ({ id }) => {
        // This empties the names and colours alone; no sentence is moved to another speaker here.
        speakersOf(world, id).profiles = []
        return { data: true }
      }),
      'GET /speech_share/records/host/{id}/sharing': ofRecord(world, (meeting) => ({
        data: sharingOf(meeting),
      })),
      'PUT /speech_share/records/host/{id}/sharing': ofRecord(world, (meeting, { body }) => {
        // Checked before the set is touched, so a refused call changes nothing.
        if (!sharingOf(meeting).canToggle) return invalid('This record cannot be shared')
        // The set holds what is withdrawn, so enabling deletes the id and disabling adds it.
        // Sending the same state twice has no further effect.
        allGrants(world).withdrawnTaskIds[body.enabled ? 'delete' : 'add'](meeting.id)
        return { data: sharingOf(meeting) }
      }),
    }),
  }
}
