import assistant from './assistant'
import audio from './audio'
import call from './call'
import onboarding from './onboarding'
import orders from './orders'
import organisation from './organisation'
import records from './records'
import settings from './settings'
import share from './share'
import signin from './signin'
import speech from './speech'

/** What everything that is loaded later waits for. */
export default [
  assistant,
  audio,
  call,
  onboarding,
  orders,
  organisation,
  records,
  settings,
  share,
  signin,
  speech,
] as const
