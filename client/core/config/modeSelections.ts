/*
 * Builds the selections of all realtime modes from a stored record, the defaults and the already
 * merged panels and global settings. Each mode is laid over its own base, and the target lists are
 * then checked entry by entry. An unknown active mode falls back to the pair mode.
 */
import { layOver, type StoredRecord } from './fields'
import { REALTIME_MODES } from './modelPreferences'
import type { ModeSelections, UserConfig } from './types'

const targetList = (stored: unknown, standard: string[]): string[] => {
  // Entries that aren't text are dropped: ["de", 3] gives ["de"]. If nothing remains, the defaults
  // are copied, so that a later change to the list can't reach them.
  const languages = Array.isArray(stored) ? stored.filter((entry) => typeof entry === 'string') : []
  return languages.length > 0 ? languages : [...standard]
}

/**
 * The choices of each mode. Records from before there were modes hold those of the two-panel mode in
 * the panels and in the global settings.
 */
export function mergeModeSelections(
  { panels, global, singleChannelIndex }: Pick<UserConfig, 'panels' | 'global' | 'singleChannelIndex'>,
  defaults: ModeSelections,
  stored: StoredRecord,
): ModeSelections {
  // The base for the pair mode in place of `defaults.pair`; an index of -1 means that both
  // channels are in use.
  const older: ModeSelections['pair'] = {
    channel0LangPair: panels[0].languagePair,
    channel1LangPair: panels[1].languagePair,
    selectedModel: global.selectedModel,
    translationMode: global.translationMode,
    channelMode: singleChannelIndex === -1 ? 'dual' : 'single',
    singleChannelIndex,
  }
  const multiTarget = layOver(defaults.multiTarget, stored.multiTarget)
  const speechShare = layOver(defaults.speechShare, stored.speechShare)
  return {
    activeMode: REALTIME_MODES.find((mode) => mode === stored.activeMode) ?? 'pair',
    pair: layOver(older, stored.pair, { channelMode: ['dual', 'single'], singleChannelIndex: [-1, 0, 1] }),
    oneWay: layOver(defaults.oneWay, stored.oneWay),
    multiTarget: {
      ...multiTarget,
      targetLangs: targetList(multiTarget.targetLangs, defaults.multiTarget.targetLangs),
    },
    speechShare: {
      ...speechShare,
      targetLangs: targetList(speechShare.targetLangs, defaults.speechShare.targetLangs),
    },
  }
}
