/*
 * Opens the clone dialog from a muted and from an unmuted call, and checks that closing it
 * restores the earlier state.
 */
import { expect, it } from 'vitest'
import { createCallFixture, pass } from '../../testing/callFixture'
import { useHostVoiceSettings } from './useHostVoiceSettings'

it.each([false, true])(
  'mutes the call while a clone is recorded, then goes back to muted: %s',
  async (was) => {
    const { host, connect } = createCallFixture()
    await connect()
    host.runtime.setMicMuted(was)
    const { voiceSettings, showCloneFlow } = useHostVoiceSettings(host)
    // Without a clone, the toggle opens the dialog instead of switching voices.
    voiceSettings.value.toggleClone!()
    await pass(0)
    expect(host.runtime.micMuted).toBe(true)
    showCloneFlow.value = false
    await pass(0)
    expect(host.runtime.micMuted).toBe(was)
  },
)
