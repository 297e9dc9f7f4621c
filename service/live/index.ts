import type { FastifyPluginCallback } from 'fastify';
import type { LiveLineNotice, LiveOutcome } from '@/platform/media/common/liveLine';
import { END_REASON, LIVE_CODE } from '@/platform/media/common/lives';
import { LINE_PATH, SESSION_ENDED } from '@/platform/media/common/roomLine';
import type { School } from '../classroom/school';
import type { ServiceContext } from '../context';
import { Refusal } from '../refusal';
import { iceServersOf } from '../relay';
import { handle, serveRoomLine } from '../roomLine';
import { serveSockets } from '../sockets';
import { Entrance, profileOf, type Guest } from './joining';
import type { Lives } from './lives';
import { sendVideo, VIDEO_PATH } from './recordings/serve';
import { describeRoom, requestHandlers } from './requests';
import { PLAY_PATH, PUSH_PATH } from './streams';

/** Bytes. */
const LONGEST_REQUEST = 100_000;
const LARGEST_PACKET = 4_000_000;

function answer<Result>(work: () => LiveOutcome<Result>): LiveOutcome<Result> {
  try {
    return work();
  } catch (error) {
    if (error instanceof Refusal) return { code: error.code, msg: error.message };
    throw error;
  }
}

/** The live server: a line for those who are in a lesson, and the tutors' streams to those who watch. */
export function liveServer(context: ServiceContext, school: School, lives: Lives): FastifyPluginCallback {
  return (app, _options, done) => {
    const entrance = new Entrance(context, school, lives);
    const handlers = requestHandlers(lives);
    lives.start();
    app.addHook('preClose', () => lives.stop());
    const { accounts, changes } = context.record;
    changes.on('profileChanged', ({ userId }) => {
      for (const room of lives.all) {
        const place = room.ofUser(userId);
        if (place) room.changeProfile(place, profileOf(context, accounts.get(userId)!));
      }
    });
    changes.on('membersChanged', ({ kind, userIds }) => {
      if (kind === 'dismissed') lives.expel(userIds, END_REASON.CLASS_DISBANDED);
      else if (kind === 'left') lives.expel(userIds, END_REASON.CLASS_LEFT);
      else if (kind === 'removed') lives.expel(userIds, END_REASON.CLASS_REMOVED);
    });
    changes.on('sessionEnded', ({ session }) => {
      for (const { places } of lives.all)
        for (const { line } of places) if (line?.session === session) line.close(SESSION_ENDED);
    });

    serveSockets(app, LINE_PATH, LONGEST_REQUEST, (socket, caller) =>
      serveRoomLine<Guest, LiveLineNotice>(socket, caller, context, {
        join(request, line, account) {
          let guest: Guest | undefined;
          const joined = answer(() => {
            lives.refusals.check('join');
            guest = entrance.join({ request, line, account, server: `http://${caller.host}${app.prefix}` });
            const iceServers = iceServersOf(context.relay, guest.place.participant.participantId);
            return { code: LIVE_CODE.OK, result: { ...describeRoom(lives, guest), iceServers } };
          });
          return { answer: joined, place: guest };
        },
        request: (guest, name, request) =>
          answer(() => {
            lives.refusals.check(name);
            if (guest.room.place(guest.place.uid) !== guest.place) throw new Refusal(LIVE_CODE.NO_ROOM, 'They have left the room');
            return handle(handlers, guest, name, request);
          }),
        ended({ room, place }, line, isForGood) {
          if (place.line !== line) return;
          if (isForGood) room.remove(place);
          else room.lose(place);
        },
      }),
    );
    serveSockets(app, PUSH_PATH, LARGEST_PACKET, (socket, { url, known }) => {
      // Its address says who it is.
      known();
      lives.receive(url, socket);
    });
    app.get(PLAY_PATH, (request, reply) => {
      const isThere = lives.serve(request.url.slice(app.prefix.length), reply.raw);
      return isThere ? reply.hijack() : reply.code(404).send('Nothing is on air here.');
    });
    app.get<{ Params: { fileId: string } }>(`${VIDEO_PATH}/:fileId`, (request, reply) => {
      const file = lives.recorded.video(request.params.fileId);
      return file ? sendVideo(file, request, reply) : reply.code(404).send();
    });
    done();
  };
}
