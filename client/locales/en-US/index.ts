import enterpriseSetup from './enterpriseSetup'
import common from './common'
import browserOpenApp from './browserOpenApp'
import welcome from './welcome'
import model from './model'
import modelWarning from './modelWarning'
import transRecord from './transRecord'
import nav from './nav'
import auth from './auth'
import header from './header'
import channelMode from './channelMode'
import profile from './profile'
import order from './order'
import usage from './usage'
import translation from './translation'
import audioControl from './audioControl'
import translatePanel from './translatePanel'
import speaker from './speaker'
import tts from './tts'
import audio from './audio'
import permission from './permission'
import user from './user'
import update from './update'
import language from './language'
import validation from './validation'
import placeholder from './placeholder'
import support from './support'
import invoice from './invoice'
import deleteGroup from './delete'
import audioSource from './audioSource'
import ttsConfig from './ttsConfig'
import voiceClone from './voiceClone'
import verifyCode from './verifyCode'
import dialog from './dialog'
import updateNotification from './updateNotification'
import systemNotification from './systemNotification'
import wxLogin from './wxLogin'
import transTaskMobile from './transTaskMobile'
import transTaskPage from './transTaskPage'
import languageSelector from './languageSelector'
import aiSummary from './aiSummary'
import utils from './utils'
import wxBind from './wxBind'
import otherRegion from './otherRegion'
import selectServerRegion from './selectServerRegion'
import aiDataConsent from './aiDataConsent'
import bootPrivacy from './bootPrivacy'
import aiAssistant from './aiAssistant'
import structuredKeywords from './structuredKeywords'
import createOrg from './createOrg'
import enterpriseSecurity from './enterpriseSecurity'
import organization from './organization'
import logo from './logo'
import orgSupport from './orgSupport'
import dashboard from './dashboard'
import costTable from './costTable'
import enterpriseInvoice from './enterpriseInvoice'
import discoverSource from './discoverSource'
import enterpriseInvitation from './enterpriseInvitation'
import knowledgeBase from './knowledgeBase'
import titleBar from './titleBar'
import pip from './pip'
import feedback from './feedback'
import modelSelector from './modelSelector'
import speechShare from './speechShare'
import onboarding from './onboarding'
import scanQr from './scanQr'
import settingsAccount from './settingsAccount'
import widgets from './widgets'
import appearance from './appearance'
import keywordAssistant from './keywordAssistant'
import aiFeatures from './aiFeatures'
import personalization from './personalization'
import settings from './settings'
import settingsUsage from './settingsUsage'
import settingsHelp from './settingsHelp'
import settingsAbout from './settingsAbout'
import settingsOrders from './settingsOrders'
import settingsAI from './settingsAI'
import settingsAudio from './settingsAudio'
import settingsSecurity from './settingsSecurity'
import settingsStorage from './settingsStorage'
import bootFailure from './bootFailure'
import recordings from './recordings'
import deviceLimit from './deviceLimit'
import uiText from './uiText'
import callLink from './callLink'
import campaign from './campaign'
import discountTiers from './discountTiers'
import paymentSetup from './paymentSetup'
import membership from './membership'
import settingsMembership from './settingsMembership'
import giftCredit from './giftCredit'

/** The reference catalogue: it holds every key, and its texts stand in where a translation has none. */
export default {
  enterpriseSetup,
  common,
  browserOpenApp,
  welcome,
  model,
  modelWarning,
  transRecord,
  nav,
  auth,
  header,
  channelMode,
  profile,
  order,
  usage,
  translation,
  audioControl,
  translatePanel,
  speaker,
  tts,
  audio,
  permission,
  user,
  update,
  language,
  validation,
  placeholder,
  support,
  invoice,
  delete: deleteGroup,
  audioSource,
  ttsConfig,
  voiceClone,
  verifyCode,
  dialog,
  updateNotification,
  systemNotification,
  wxLogin,
  transTaskMobile,
  transTaskPage,
  languageSelector,
  aiSummary,
  utils,
  wxBind,
  otherRegion,
  selectServerRegion,
  aiDataConsent,
  bootPrivacy,
  aiAssistant,
  structuredKeywords,
  createOrg,
  enterpriseSecurity,
  organization,
  logo,
  orgSupport,
  dashboard,
  costTable,
  enterpriseInvoice,
  discoverSource,
  enterpriseInvitation,
  knowledgeBase,
  titleBar,
  pip,
  feedback,
  modelSelector,
  speechShare,
  onboarding,
  scanQr,
  settingsAccount,
  widgets,
  appearance,
  keywordAssistant,
  aiFeatures,
  personalization,
  settings,
  settingsUsage,
  settingsHelp,
  settingsAbout,
  settingsOrders,
  settingsAI,
  settingsAudio,
  settingsSecurity,
  settingsStorage,
  bootFailure,
  recordings,
  deviceLimit,
  uiText,
  callLink,
  campaign,
  discountTiers,
  paymentSetup,
  membership,
  settingsMembership,
  giftCredit,
}
