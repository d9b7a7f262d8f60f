/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'Аудиоустройство не готово. Проверьте подключение гарнитуры, затем выключите и снова включите микрофон.',
    nativeRouteSelectionFailed:
      'Не удалось переключиться на выбранное аудиоустройство. Выключите и снова включите микрофон, затем выберите устройство ещё раз.',
    nativeCaptureFailed:
      'Не удалось включить микрофон. Если идёт звонок или запись в другом приложении, завершите их и включите микрофон ещё раз.',
    title: 'Источник звука',
    internalAudioDisablesPlayback: 'Со звуком телефона озвучка не работает',
    microphoneEnabled: 'Микрофон включён',
    systemAudioFailed: 'Не удалось переключить звук компьютера',
    microphoneFailed: 'Не удалось переключить микрофон',
    phoneMicrophone: 'Микрофон',
    defaultSpeaker: 'Динамик по умолчанию',
    unknownDevice: 'Неизвестное устройство',
    systemAudioPermissionDenied:
      'Нет доступа к звуку компьютера. Разрешите передачу звука или показ экрана либо включите нужное разрешение в настройках браузера или системы и повторите попытку.',
    systemAudioMacPermissionDenied:
      'Нет доступа к звуку компьютера. Проверьте в Системных настройках, разрешены ли запись системного звука и микрофон.',
    systemAudioHelperMissing:
      'В приложении не хватает компонента для звука компьютера. Установите приложение заново.',
    systemAudioSourceNotFound: 'Источник звука компьютера не найден',
    systemAudioBrowserNotSupported:
      'Ваш браузер не поддерживает эту функцию. Откройте страницу в последней версии Chrome.',
  },
  ttsConfig: {
    entryOn: 'Озвучка включена',
    entryOff: 'Озвучка выключена',
  },
  voiceClone: {
    enableFailedToast: 'Не удалось включить клонирование голоса',
    errors: {
      noAudio: 'Голос не распознан. Проверьте микрофон и запишите образец ещё раз.',
      createFailed: 'Не удалось клонировать голос. Запишите образец ещё раз.',
    },
  },
  speechShare: {
    modeSelectionTitle: 'Выбор режима',
    shortTranslation: 'Перевод',
    shortCall: 'Звонок',
    shortPresentation: 'Презентация',
    modeTranslationTitle: 'Режим перевода',
    modeTranslationDescription:
      'Для встреч онлайн и вживую. Слушает разговор и переводит его в реальном времени.',
    modePresentationTitle: 'Режим презентации',
    modePresentationDescription:
      'Ведущий говорит, а речь переводится на один или несколько языков. Зрители читают и слушают перевод на своих устройствах.',
    releaseDisabled: 'В этой версии режима презентации нет',
    shareUnavailableHover: 'Чтобы поделиться, сначала начните сеанс в режиме презентации',
    joinRoomTitle: 'Подключиться к презентации',
    modeLockedTip: 'Настройки презентации можно изменить только до начала сеанса',
    modeSwitchLockedTip: 'Идёт сеанс. Завершите его, чтобы сменить режим.',
    translationModeTitle: 'Режим перевода',
    modeOneWay: 'Односторонний',
    modeTwoWay: 'Двусторонний',
    modeMultilingual: 'Многоязычный',
    languageCounter: 'Языки ({count}/{max}):',
    targetLanguageLimitExceeded: 'Языков перевода может быть не больше {max}',
    consumptionMultiplierLabel: 'Множитель расхода:',
    targetRequired: 'Выберите хотя бы один язык перевода',
    multiTargetMinRequired: 'Языков для многоязычного режима должно быть не меньше {min}',
    targetCannotBeSource: 'Язык оригинала не может быть основным языком перевода',
    shareLink: 'Поделиться ссылкой',
    viewerWaitingText: 'Перевод появится здесь, как только ведущий заговорит.',
    hostOpenElsewhere: 'Презентация теперь открыта в другом окне.',
    hostSuspendTimeoutEnded: 'Пауза длилась слишком долго. Презентация закрыта, сеанс завершён.',
  },
  callLink: {
    joinTitle: 'Подключиться к звонку',
    joinLockedTip: 'Чтобы подключиться к звонку, завершите текущий сеанс или звонок',
    modeTitle: 'Режим звонка',
    modeDescription: 'Звонок с переводом на двоих: каждый говорит и слышит собеседника на своём языке.',
    modeLockedTip: 'Идёт звонок. Сменить режим сейчас нельзя.',
  },
  aiAssistant: {
    settings: 'Настройки ИИ-ассистента',
  },
  auth: {
    signedOutElsewhere: 'Вы вышли из аккаунта в другом окне, поэтому сеанс перевода здесь завершён.',
    login: 'Войти',
    pleaseLoginFirst: 'Сначала войдите в аккаунт',
  },
  usage: {
    usage: 'Расход',
  },
}
