/** What the sign-in page found out about the account. */
export interface SimpleLogin {
  rtnCode?: unknown;
  rtnDesc?: unknown;
  loginState?: unknown;
  userCountryCode?: string;
  blocklist?: { id: string; state: number }[];
  tabInfo?: unknown[];
}

/** What the sign-in page gives the client at its end. */
export interface BrowserLoginResult {
  /** Missing or null when nobody has signed in; then the code tells why. */
  sessionId?: string | null;
  statusCode?: unknown;
  simpleLogin?: SimpleLogin;
}

/** What the sign-in page needs to know about the client. */
export interface LoginParams {
  sign: string;
  clientId: string;
  userAgent: string;
  deviceType: number;
  deviceId: string;
  /** Encoded as one part of an address. */
  redirectUri: string;
}
