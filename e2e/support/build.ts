import { buildClient, LOCAL_API_BASE } from '../../tools/clientBuild'

/** Journeys walk through the built client, as people do. */
export default (): Promise<void> => buildClient(LOCAL_API_BASE)
