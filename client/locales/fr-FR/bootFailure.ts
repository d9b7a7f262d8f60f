/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'Ce navigateur n’est pas pris en charge',
      description:
        'Installez la dernière version de Chrome, Edge, Safari ou Firefox, ou utilisez l’application de bureau ou mobile.',
    },
    failed: {
      title: 'L’application n’a pas pu démarrer',
      description:
        'Rechargez la page. Si le problème persiste, vérifiez votre réseau ou mettez l’application à jour.',
    },
    reload: 'Recharger',
  },
}
