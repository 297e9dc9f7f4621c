/** How records leave the page. Nobody hears what becomes of them. */
export interface Transport {
  post(address: string, payload: string, headers: Readonly<Record<string, string>>): void;
  /** Everything is in the address. */
  get(address: string): void;
}

/** The page's own means: what outlives the page first. */
export const pageTransport: Transport = {
  post(address, payload, headers) {
    try {
      navigator.sendBeacon(address, new Blob([payload], { type: 'application/x-www-form-urlencoded;charset=UTF-8' }));
    } catch {
      const request = new XMLHttpRequest();
      try {
        request.open('POST', address);
        request.withCredentials = true;
        for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
        request.send(payload);
      } catch {
        this.get(`${address}&${payload}`);
      }
    }
  },
  get(address) {
    new Image(1, 1).src = address;
  },
};
