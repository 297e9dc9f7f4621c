/** Items of the common configuration that the client uses. */
export const COMMON_CONFIG = {
  /** First signing key of the log service. */
  logServiceInitKey: 'PC_FeedBackLogServerSecretKey',
} as const;

/** Web pages whose addresses the server lists. */
export const ROUTER_LIST = {
  feedback: { routerKey: 'feedback_pageUrl', businessType: 'feedback' },
  functionIntroduce: { routerKey: 'about_functionIntroduce', businessType: 'about' },
} as const;

export interface RouterEntry {
  routerKey: string;
  routerUrl: string;
  routerName: string;
}

declare module '@/framework/common/stores' {
  interface StateValues {
    'my.commonConfig': Record<string, unknown>;
    [item: `my.commonConfig.${string}`]: unknown;
    'my.routerList': Record<string, Partial<RouterEntry>>;
    [entry: `my.routerList.${string}`]: Partial<RouterEntry> | undefined;
  }
}
