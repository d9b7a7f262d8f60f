/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'Этот браузер не поддерживается',
      description:
        'Обновите Chrome, Edge, Safari или Firefox до последней версии либо откройте приложение для компьютера или телефона.',
    },
    failed: {
      title: 'Не удалось запустить приложение',
      description:
        'Перезагрузите страницу. Если это не поможет, проверьте подключение к сети или обновите приложение.',
    },
    reload: 'Перезагрузить',
  },
}
