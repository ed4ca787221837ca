// Result files, drawn and written on request. The same address always gives the same bytes.
//
//   /files/pictures/<width>x<height>/<name>.png   an illustration
//   /files/sprites/<name>.png                     an animated creature (APNG)
//   /files/sheets/<name>.png                      its frames side by side
//   /files/sounds/<seconds>/<name>.wav            a piece of music
//   /files/models/<name>.glb                      a model
//   /files/code/<name>.gd                         a script for Godot
//   /files/plugins/<plugin key>/icon.svg, banner.svg
//   /files/uploads/<id>                           what somebody has uploaded
import { type Context, Hono } from 'hono';
import { drawCreature } from './drawing/creature';
import { drawLandscape } from './drawing/landscape';
import { buildModel } from './drawing/model';
import { playMusic } from './drawing/music';
import { pluginBanner, pluginIcon } from './drawing/pluginArt';
import { type Bitmap, encodeApng, encodePng } from './drawing/png';
import { random } from './drawing/random';
import { refuse, type ServiceEnv } from './http';
import { pluginCatalog } from './pluginCatalog';
import type { ServiceState } from './state';

const LARGEST_PICTURE = 4096;
const LONGEST_SOUND = 300;
const SPRITE_SIZE = 256;
const SPRITE_FRAME_MS = 120;

export function filesRoutes(state: ServiceState): Hono<ServiceEnv> {
  const files = new Hono<ServiceEnv>();

  files.use(async (c, next) => {
    await next();
    c.header('access-control-allow-origin', '*');
  });

  files.get('/pictures/:size{[0-9]+x[0-9]+}/:name', (c) => {
    const [width = 0, height = 0] = c.req.param('size').split('x').map(Number);
    if (!width || !height || Math.max(width, height) > LARGEST_PICTURE) refuse(400, 'This size is not possible.');
    return file(c, 'image/png', encodePng(drawLandscape(c.req.param('name'), width, height)));
  });
  files.get('/sprites/:name', (c) =>
    file(c, 'image/apng', encodeApng(drawCreature(c.req.param('name'), SPRITE_SIZE), SPRITE_FRAME_MS)),
  );
  files.get('/sheets/:name', (c) =>
    file(c, 'image/png', encodePng(sideBySide(drawCreature(c.req.param('name'), SPRITE_SIZE)))),
  );
  files.get('/sounds/:seconds{[0-9]+}/:name', (c) => {
    const seconds = Number(c.req.param('seconds'));
    if (!seconds || seconds > LONGEST_SOUND) refuse(400, 'This length is not possible.');
    return file(c, 'audio/wav', playMusic(c.req.param('name'), seconds));
  });
  files.get('/models/:name', (c) => file(c, 'model/gltf-binary', buildModel(c.req.param('name'))));
  files.get('/code/:name', (c) => file(c, 'text/plain; charset=utf-8', Buffer.from(playerScript(c.req.param('name')))));

  files.get('/plugins/:key/:picture{(icon|banner)\\.svg}', (c) => {
    const plugin = pluginCatalog.find(({ pluginKey }) => pluginKey === c.req.param('key'));
    if (!plugin) refuse(404, 'There is no such plugin.');
    const draw = c.req.param('picture') === 'icon.svg' ? pluginIcon : pluginBanner;
    return file(c, 'image/svg+xml', Buffer.from(draw(plugin)));
  });

  files.get('/uploads/:id', (c) => {
    const upload = state.uploads.get(c.req.param('id')) ?? refuse(404, 'There is no such file.');
    return file(c, upload.type, upload.bytes);
  });

  return files;
}

/** Answers a part of the file when the client asks for one, as players do to jump within a sound. */
function file(c: Context, type: string, bytes: Uint8Array): Response {
  const headers = { 'content-type': type, 'accept-ranges': 'bytes', 'cache-control': 'max-age=3600' };
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(c.req.header('range') ?? '') ?? [];
  const start = Number(from ?? 0);
  if (from === undefined || start >= bytes.length) return c.body(new Uint8Array(bytes), 200, headers);
  const end = Math.min(to ? Number(to) : Number.POSITIVE_INFINITY, bytes.length - 1);
  return c.body(new Uint8Array(bytes.subarray(start, end + 1)), 206, {
    ...headers,
    'content-range': `bytes ${start}-${end}/${bytes.length}`,
  });
}

function sideBySide(frames: Bitmap[]): Bitmap {
  const { width, height } = frames[0]!;
  const sheet: Bitmap = {
    width: width * frames.length,
    height,
    pixels: new Uint8Array(width * frames.length * height * 4),
  };
  for (const [index, frame] of frames.entries()) {
    for (let y = 0; y < height; y++) {
      const row = frame.pixels.subarray(y * width * 4, (y + 1) * width * 4);
      sheet.pixels.set(row, (y * sheet.width + index * width) * 4);
    }
  }
  return sheet;
}

function playerScript(name: string): string {
  const next = random(name);
  return `extends CharacterBody2D

@export var speed := ${160 + Math.floor(next() * 12) * 10}.0
@export var jump_height := ${280 + Math.floor(next() * 12) * 10}.0

var gravity: float = ProjectSettings.get_setting("physics/2d/default_gravity")


func _physics_process(delta: float) -> void:
\tif not is_on_floor():
\t\tvelocity.y += gravity * delta
\telif Input.is_action_just_pressed("ui_accept"):
\t\tvelocity.y = -jump_height
\tvelocity.x = Input.get_axis("ui_left", "ui_right") * speed
\tmove_and_slide()
`;
}
