import manifest from '../../package.json';

export const { buildVersion, appId, productName } = manifest;
export const USER_AGENT = `OrvanePC_${buildVersion}`;
