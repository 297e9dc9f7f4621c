/** Places of a connection, in their order. */
const PLACES = ['sound', 'camera', 'screen'] as const;
type Place = (typeof PLACES)[number];

/** One stream in the time between two readings. Bitrates are in thousands a second, losses in percent, delays in milliseconds. */
export interface StreamFigures {
  bitrate: number;
  /** Sound. */
  sampleRate: number;
  /** How loud it was on average, from 0 to 1. */
  level: number;
  /** Pictures. */
  width: number;
  height: number;
  frameRate: number;
  /** What is received. */
  loss: number;
  delay: number;
}

export type LinkFigures = Record<'sent' | 'received', Partial<Record<Place, StreamFigures>>>;

/** As far as it is read here; counters grow from the connection's beginning on. */
interface Stats {
  id: string;
  type: string;
  timestamp: number;
  mid?: string;
  bytesSent?: number;
  bytesReceived?: number;
  packetsReceived?: number;
  packetsLost?: number;
  frameWidth?: number;
  frameHeight?: number;
  framesPerSecond?: number;
  jitterBufferDelay?: number;
  jitterBufferEmittedCount?: number;
  totalAudioEnergy?: number;
  totalSamplesDuration?: number;
  clockRate?: number;
  codecId?: string;
  mediaSourceId?: string;
  selectedCandidatePairId?: string;
  currentRoundTripTime?: number;
}

const share = (part: number, whole: number) => (whole > 0 ? Math.max(0, part) / whole : 0);

/** What a connection has carried between two of its reports. */
function figuresOf(before: RTCStatsReport, now: RTCStatsReport): LinkFigures {
  const find = (id?: string) => (id ? (now.get(id) as Stats | undefined) : undefined);
  const all = [...now.values()] as Stats[];
  const transport = all.find(({ type }) => type === 'transport');
  const way = 500 * (find(transport?.selectedCandidatePairId)?.currentRoundTripTime ?? 0);

  const figures: LinkFigures = { sent: {}, received: {} };
  for (const stream of all) {
    const isSent = stream.type === 'outbound-rtp';
    const place = PLACES[Number(stream.mid)];
    if (!place || (!isSent && stream.type !== 'inbound-rtp')) continue;
    const grown = (key: keyof Stats, of = stream) => {
      const earlier = before.get(of.id) as Stats | undefined;
      return Number(of[key] ?? 0) - Number(earlier?.[key] ?? 0);
    };
    const sound = isSent ? find(stream.mediaSourceId) : stream;
    const waited = share(grown('jitterBufferDelay'), grown('jitterBufferEmittedCount'));
    figures[isSent ? 'sent' : 'received'][place] = {
      bitrate: Math.round(share(8 * grown(isSent ? 'bytesSent' : 'bytesReceived'), grown('timestamp'))),
      sampleRate: find(stream.codecId)?.clockRate ?? 0,
      level: sound ? Math.sqrt(share(grown('totalAudioEnergy', sound), grown('totalSamplesDuration', sound))) : 0,
      width: stream.frameWidth ?? 0,
      height: stream.frameHeight ?? 0,
      frameRate: Math.round(stream.framesPerSecond ?? 0),
      loss: Math.round(100 * share(grown('packetsLost'), grown('packetsLost') + grown('packetsReceived'))),
      delay: Math.round(way + (place === 'sound' ? 0 : 1000 * waited)),
    };
  }
  return figures;
}

/** Measures connections again and again, until the returned function is called. Those that are new wait for the next time. */
export function watchFigures(
  measure: () => Promise<Map<string, RTCStatsReport>>,
  interval: number,
  tell: (figures: Map<string, LinkFigures>) => void,
): () => void {
  let before = new Map<string, RTCStatsReport>();
  let isOver = false;
  const look = async () => {
    const now = await measure();
    if (isOver) return;
    const known = [...now].filter(([uid]) => before.has(uid));
    const figures = new Map(known.map(([uid, report]) => [uid, figuresOf(before.get(uid)!, report)]));
    before = now;
    tell(figures);
  };
  const timer = setInterval(look, interval);
  void look();
  return () => {
    isOver = true;
    clearInterval(timer);
  };
}
