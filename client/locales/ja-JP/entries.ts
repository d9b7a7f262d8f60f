/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'オーディオデバイスの準備ができていません。ヘッドセットの接続を確認し、マイクを一度オフにしてからオンにしてください。',
    nativeRouteSelectionFailed:
      '選択したオーディオデバイスに切り替えられませんでした。マイクを一度オフにしてからオンにし、もう一度デバイスを選んでください。',
    nativeCaptureFailed:
      'マイクを開始できませんでした。通話中や他のアプリで録音中の場合は、それを終了してからもう一度マイクをオンにしてください。',
    title: '音源を選択',
    internalAudioDisablesPlayback: 'オンにすると読み上げは使えなくなります。',
    microphoneEnabled: 'マイクをオンにしました',
    systemAudioFailed: 'パソコンの音声を切り替えられませんでした',
    microphoneFailed: 'マイクを切り替えられませんでした',
    phoneMicrophone: 'マイク',
    defaultSpeaker: '既定のスピーカー',
    unknownDevice: '不明なデバイス',
    systemAudioPermissionDenied:
      'パソコンの音声にアクセスできません。音声または画面の共有を許可するか、ブラウザやシステムの設定で許可をオンにしてから、もう一度お試しください。',
    systemAudioMacPermissionDenied:
      'パソコンの音声にアクセスできません。システム設定で「システムオーディオ録音のみ」とマイクが許可されているか確認してください。',
    systemAudioHelperMissing:
      'パソコンの音声に必要なコンポーネントがありません。アプリをインストールし直してください。',
    systemAudioSourceNotFound: '利用できるパソコンの音声が見つかりません',
    systemAudioBrowserNotSupported:
      'お使いのブラウザはこの機能に対応していません。最新版の Chrome をご利用ください。',
  },
  ttsConfig: {
    entryOn: '読み上げ：オン',
    entryOff: '読み上げ：オフ',
  },
  voiceClone: {
    enableFailedToast: '音声クローンを開始できませんでした',
    errors: {
      noAudio: '声を検出できませんでした。マイクを確認して、もう一度録音してください。',
      createFailed: '声のクローンを作成できませんでした。もう一度録音してください。',
    },
  },
  speechShare: {
    modeSelectionTitle: 'モードの選択',
    shortTranslation: '翻訳',
    shortCall: '通話',
    shortPresentation: 'プレゼン',
    modeTranslationTitle: '翻訳モード',
    modeTranslationDescription: 'オンラインでも対面でも、会議の発言を聞き取ってリアルタイムで翻訳します。',
    modePresentationTitle: 'プレゼンモード',
    modePresentationDescription:
      'ホストの話を 1 つ以上の言語に翻訳します。参加者は自分のデバイスで翻訳を見たり聞いたりできます。',
    releaseDisabled: 'このバージョンではプレゼンモードを利用できません',
    shareUnavailableHover: '共有するには、先にプレゼンモードのタスクを開始してください',
    joinRoomTitle: 'プレゼンに参加',
    modeLockedTip: 'プレゼンモードの設定は、タスクの開始前にのみ変更できます',
    modeSwitchLockedTip: 'タスクが進行中です。モードを切り替えるには、先に終了してください。',
    translationModeTitle: '翻訳モード',
    modeOneWay: '一方向',
    modeTwoWay: '双方向',
    modeMultilingual: '多言語',
    languageCounter: '言語（{count}/{max}）：',
    targetLanguageLimitExceeded: '翻訳先の言語は {max} 個まで選べます',
    consumptionMultiplierLabel: '消費倍率：',
    targetRequired: '翻訳先の言語を 1 つ以上選んでください',
    multiTargetMinRequired: '多言語モードでは、言語を {min} 個以上選んでください',
    targetCannotBeSource: '翻訳元と同じ言語は、メインの翻訳先にできません',
    shareLink: '共有リンク',
    viewerWaitingText: 'ホストが話し始めると、ここに翻訳が表示されます。',
    hostOpenElsewhere: 'プレゼンは別のウィンドウで開かれています',
    hostSuspendTimeoutEnded:
      '一時停止が長く続いたため、プレゼンの共有が自動的に閉じられ、タスクが終了しました。',
  },
  callLink: {
    joinTitle: '通話に参加',
    joinLockedTip: '通話に参加する前に、現在のタスクまたは通話を終了してください',
    modeTitle: '通話モード',
    modeDescription: '1 対 1 の翻訳通話です。それぞれが自分の言語で話し、聞くことができます。',
    modeLockedTip: '通話中のため、モードを切り替えられません',
  },
  aiAssistant: {
    settings: 'AI アシスタントの設定',
  },
  auth: {
    signedOutElsewhere: '別のウィンドウでログアウトしたため、ここで進行中だったタスクは終了しました',
    login: 'ログイン',
    pleaseLoginFirst: '先にログインしてください',
  },
  usage: {
    usage: '使用量',
  },
}
