/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: '지원되지 않는 브라우저입니다',
      description:
        'Chrome, Edge, Safari 또는 Firefox를 최신 버전으로 업데이트하거나 데스크톱 앱 또는 모바일 앱을 사용하세요.',
    },
    failed: {
      title: '앱을 시작하지 못했습니다',
      description: '페이지를 새로 고치세요. 문제가 계속되면 네트워크를 확인하거나 앱을 업데이트하세요.',
    },
    reload: '새로 고침',
  },
}
