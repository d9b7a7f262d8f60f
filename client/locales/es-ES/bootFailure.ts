/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'Este navegador no es compatible',
      description:
        'Actualiza a la última versión de Chrome, Edge, Safari o Firefox, o usa la app de escritorio o móvil.',
    },
    failed: {
      title: 'No se ha podido iniciar la app',
      description:
        'Vuelve a cargar la página. Si el problema continúa, comprueba la conexión o actualiza la app.',
    },
    reload: 'Recargar',
  },
}
