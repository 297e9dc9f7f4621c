import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, launch, type Page } from 'puppeteer-core';
import type { Peer } from '@/platform/media/renderer/types';
import { findBrowser } from '@/platform/runtime/main';
import { pageScript } from './pageScript';
import { testDevices, type TestDevices } from './testDevices';

declare global {
  /** What `mediaPage.ts` offers in its pages. */
  const media: typeof import('./mediaPage');
}

const SCRIPT = '/page.js';

export interface Guest extends Peer {
  page: Page;
}

/** Reaches every process of the browser. */
const signal = (browser: Browser, name: NodeJS.Signals) => process.kill(-browser.process()!.pid!, name);

/** Browsers of people who meet on the parts of the media layer alone. The test is their line. */
export class MediaRoom {
  readonly #folder = mkdtempSync(join(tmpdir(), 'orvane-media-'));
  #browsers: Browser[] = [];
  #guests: Guest[] = [];
  #entered = 0;
  #server!: Server;
  /** Signals get lost. */
  isCut = false;

  async open(): Promise<void> {
    const script = await pageScript('mediaPage.ts', 'media');
    this.#server = createServer(({ url }, response) => {
      const isScript = url === SCRIPT;
      response.setHeader('content-type', isScript ? 'text/javascript' : 'text/html');
      response.end(isScript ? script : `<!doctype html><title>Media</title><body><script src="${SCRIPT}"></script>`);
    }).listen(0, '127.0.0.1');
    await once(this.#server, 'listening');
  }

  /** A page of a browser with these devices, which nobody knows yet. */
  async enter(devices: TestDevices): Promise<Guest> {
    const number = ++this.#entered;
    const browser = await launch({
      executablePath: findBrowser(),
      args: [
        '--no-sandbox',
        '--mute-audio',
        '--use-fake-ui-for-media-stream',
        '--allow-loopback-in-peer-connection',
        ...testDevices(this.#folder, devices),
      ],
    });
    this.#browsers.push(browser);
    const [page] = await browser.pages();
    page!.on('console', (message) => console.log(message.text()));
    const guest = { page: page!, uid: String(1000 + number), shareUid: String(2000 + number) };
    await page!.exposeFunction('relay', (to: string, text: string) => this.#relay(guest.uid, to, text));
    await page!.goto(`http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`);
    return guest;
  }

  /** Everybody in the room and the newcomer hear of each other. */
  async join(newcomer: Guest): Promise<void> {
    const peerOf = ({ uid, shareUid }: Guest): Peer => ({ uid, shareUid });
    const others = [...this.#guests];
    this.#guests.push(newcomer);
    await newcomer.page.evaluate((own) => media.join(own), peerOf(newcomer));
    await Promise.all(others.map(({ page }) => page.evaluate((peer) => media.mesh.add(peer), peerOf(newcomer))));
    await newcomer.page.evaluate((peers) => peers.forEach((peer) => media.mesh.add(peer)), others.map(peerOf));
  }

  /** Stops the guest's whole browser, as a network that breaks does to the others, or lets it go on. */
  freeze({ page }: Guest, isFrozen: boolean): void {
    signal(page.browser(), isFrozen ? 'SIGSTOP' : 'SIGCONT');
  }

  /** Everybody goes. */
  async clear(): Promise<void> {
    const browsers = this.#browsers;
    [this.#browsers, this.#guests, this.isCut] = [[], [], false];
    // A frozen one would never close.
    for (const browser of browsers) signal(browser, 'SIGCONT');
    await Promise.all(browsers.map((browser) => browser.close()));
  }

  async close(): Promise<void> {
    this.#server.close();
    rmSync(this.#folder, { recursive: true, force: true });
  }

  #relay(from: string, to: string, text: string): void {
    const guest = this.#guests.find(({ uid }) => uid === to);
    if (!guest || this.isCut) return;
    guest.page
      .evaluate((sender, signal) => media.mesh.receive(sender, signal), from, text)
      .catch((error) => {
        // The last signals are still under way when everybody goes.
        if (this.#guests.includes(guest)) throw error;
      });
  }
}
