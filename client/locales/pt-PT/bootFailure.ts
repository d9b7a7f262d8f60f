/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'Este navegador não é compatível',
      description:
        'Atualize para a versão mais recente do Chrome, Edge, Safari ou Firefox, ou utilize a app para computador ou telemóvel.',
    },
    failed: {
      title: 'Não foi possível iniciar a app',
      description: 'Recarregue a página. Se o problema continuar, verifique a rede ou atualize a app.',
    },
    reload: 'Recarregar',
  },
}
