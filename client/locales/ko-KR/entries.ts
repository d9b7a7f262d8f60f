/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      '오디오 기기가 준비되지 않았습니다. 헤드셋 연결을 확인하고 마이크를 껐다가 다시 켜 보세요.',
    nativeRouteSelectionFailed:
      '선택한 오디오 기기로 전환하지 못했습니다. 마이크를 껐다가 다시 켠 다음 기기를 다시 선택하세요.',
    nativeCaptureFailed:
      '마이크를 시작하지 못했습니다. 통화 중이거나 다른 녹음 앱을 사용 중이라면 종료한 다음 마이크를 다시 켜세요.',
    title: '오디오 소스 선택',
    internalAudioDisablesPlayback: '선택하면 음성 재생이 꺼집니다.',
    microphoneEnabled: '마이크를 켰습니다',
    systemAudioFailed: '컴퓨터 오디오를 켜거나 끄지 못했습니다',
    microphoneFailed: '마이크를 켜거나 끄지 못했습니다',
    phoneMicrophone: '마이크',
    defaultSpeaker: '기본 스피커',
    unknownDevice: '알 수 없는 기기',
    systemAudioPermissionDenied:
      '컴퓨터 오디오에 접근할 수 없습니다. 오디오 또는 화면 공유를 허용하거나, 브라우저 또는 시스템 설정에서 권한을 켠 다음 다시 시도하세요.',
    systemAudioMacPermissionDenied:
      '컴퓨터 오디오에 접근할 수 없습니다. 시스템 설정에서 시스템 오디오 녹음과 마이크 권한이 켜져 있는지 확인하세요.',
    systemAudioHelperMissing: '컴퓨터 오디오에 필요한 구성 요소가 없습니다. 앱을 다시 설치하세요.',
    systemAudioSourceNotFound: '사용할 수 있는 컴퓨터 오디오가 없습니다',
    systemAudioBrowserNotSupported:
      '이 브라우저에서는 지원되지 않는 기능입니다. 최신 버전의 Chrome을 사용하세요.',
  },
  ttsConfig: {
    entryOn: '음성 재생: 켜짐',
    entryOff: '음성 재생: 꺼짐',
  },
  voiceClone: {
    enableFailedToast: '음성 복제를 시작하지 못했습니다.',
    errors: {
      noAudio: '음성이 감지되지 않았습니다. 마이크를 확인하고 다시 녹음하세요.',
      createFailed: '음성을 복제하지 못했습니다. 녹음부터 다시 시도하세요.',
    },
  },
  speechShare: {
    modeSelectionTitle: '모드 선택',
    shortTranslation: '번역',
    shortCall: '통화',
    shortPresentation: '발표',
    modeTranslationTitle: '번역 모드',
    modeTranslationDescription: '온라인 회의와 대면 회의에 알맞습니다. 대화를 듣고 실시간으로 번역합니다.',
    modePresentationTitle: '발표 모드',
    modePresentationDescription:
      '호스트의 말을 하나 이상의 언어로 번역합니다. 참가자는 각자의 기기에서 번역을 보고 듣습니다.',
    releaseDisabled: '이 버전에서는 발표 모드를 사용할 수 없습니다.',
    shareUnavailableHover: '공유하려면 먼저 발표 모드로 작업을 시작하세요.',
    joinRoomTitle: '발표 참가',
    modeLockedTip: '발표 모드 설정은 작업을 시작하기 전에만 변경할 수 있습니다.',
    modeSwitchLockedTip: '작업이 진행 중입니다. 모드를 바꾸려면 먼저 작업을 종료하세요.',
    translationModeTitle: '번역 방식',
    modeOneWay: '단방향',
    modeTwoWay: '양방향',
    modeMultilingual: '다국어',
    languageCounter: '언어({count}/{max}):',
    targetLanguageLimitExceeded: '대상 언어는 {max}개까지 선택할 수 있습니다.',
    consumptionMultiplierLabel: '사용량 배율:',
    targetRequired: '대상 언어를 하나 이상 선택하세요.',
    multiTargetMinRequired: '다국어 방식에서는 언어를 {min}개 이상 선택하세요.',
    targetCannotBeSource: '원본 언어는 주 대상 언어로 선택할 수 없습니다.',
    shareLink: '공유 링크',
    viewerWaitingText: '호스트가 말하기 시작하면 번역이 여기에 표시됩니다.',
    hostOpenElsewhere: '발표가 다른 창에서 열렸습니다.',
    hostSuspendTimeoutEnded: '일시 정지가 길어져 발표 공유가 자동으로 닫히고 작업이 종료되었습니다.',
  },
  callLink: {
    joinTitle: '통화 참가',
    joinLockedTip: '통화에 참가하려면 진행 중인 작업이나 통화를 먼저 종료하세요.',
    modeTitle: '통화 모드',
    modeDescription: '번역되는 일대일 통화입니다. 각자 자기 언어로 말하고 듣습니다.',
    modeLockedTip: '통화 중에는 모드를 바꿀 수 없습니다.',
  },
  aiAssistant: {
    settings: 'AI 어시스턴트 설정',
  },
  auth: {
    signedOutElsewhere: '다른 창에서 로그아웃하여 여기서 진행하던 작업이 종료되었습니다.',
    login: '로그인',
    pleaseLoginFirst: '먼저 로그인하세요',
  },
  usage: {
    usage: '사용량',
  },
}
