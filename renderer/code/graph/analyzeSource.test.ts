// @vitest-environment node
import { expect, it } from 'vitest';
import { analyzeSource } from './analyzeSource';
import { findReferenced } from './findReferenced';
import { detectSourceLanguage } from './sourceLanguage';

/** Names with their kinds and lines, references, and what the file needs from outside. */
function told(path: string, ...lines: string[]) {
  const { symbols, references, externalDependencies } = analyzeSource(path, lines.join('\n'));
  return [
    symbols.map(({ name, kind, line }) => `${line} ${kind} ${name}`),
    references.map(({ type, target, resolution }) => `${type} ${target} (${resolution})`),
    externalDependencies.map(({ name }) => name),
  ];
}

it('reads GDScript and the files of Godot', () => {
  const script = [
    '\uFEFFextends "res://actors/actor.gd"',
    'class_name Hero',
    'signal died',
    'func _ready():',
    '\tvar scene = preload( "res://a b.tscn" )',
    '\tfunc_that_is_none()',
  ];
  expect(told('hero.gd', ...script, 'extends Node')).toEqual([
    ['2 class Hero', '3 variable died', '4 function _ready'],
    ['extends actors/actor.gd (path)', 'extends Node (symbol)', 'preloads a b.tscn (path)'],
    [],
  ]);
  const scene = [
    '[ext_resource type="Script" path="res://hero.gd" id="1"]',
    '[ext_resource path="res://sword.tscn" type="PackedScene" id="2"]',
    '[ext_resource type="Texture2D" path="res://hero.png"]',
    '[ext_resource type="Script"]',
  ];
  expect(told('hero.tscn', ...scene)[1]).toEqual([
    'attaches_script hero.gd (path)',
    'instantiates sword.tscn (path)',
    'preloads hero.png (path)',
  ]);
  const config = ['run/main_scene="res://main.tscn"', 'Game="*res://game.gd"', 'config/name="Sky"'];
  expect(told('project.godot', ...config)[1]).toEqual(['autoload game.gd (path)', 'main_scene main.tscn (path)']);
});

it('reads C#, with its methods', () => {
  const source = [
    '\uFEFFusing UnityEngine;',
    'using System.Linq ;',
    'public class Hero<T> : Actor<T>, IDamageable, Game.IOther',
    '{',
    '    public override async Task<int[]> Strike(int force)',
    '    {',
    '        return Force(force);',
    '    }',
    '    public Hero(int a) { }',
    '',
    '    static void',
    '        Spread (int a) { if (a) Jump(a); }',
    '    void Update() { }',
    '}',
    'enum State { Idle }',
    'int Sum(int a)',
    'internal interface IThing { }',
  ];
  expect(told('Hero.cs', ...source)).toEqual([
    [
      ...['3 class Hero', '5 method Strike', '12 method Spread'],
      ...['15 type State', '16 method Sum', '17 interface IThing'],
    ],
    ['extends Actor (symbol)', 'implements IDamageable (symbol)', 'implements Game (symbol)'],
    ['UnityEngine', 'System.Linq'],
  ]);
});

it('reads scripts of other engines and tools', () => {
  const luau = [
    'local Hero = require( "./hero" )',
    "local Net = require 'net.http'",
    'function Hero.new()',
    'export type Id = string',
  ];
  expect(told('a.luau', ...luau)).toEqual([
    ['1 variable Hero', '2 variable Net', '3 function Hero.new', '4 type Id'],
    ['require ./hero (module)', 'require net.http (module)'],
    ['net.http'],
  ]);
  const typescript = [
    "import { a } from '@scope/pkg/sub';",
    "import './style.css';",
    "const b = await import('lodash/fp');",
    'export class Hero extends Actor implements Thing, Other {}',
    'type $Id = string;',
  ];
  expect(told('a.ts', ...typescript)).toEqual([
    ['3 variable b', '4 class Hero', '5 type $Id'],
    [
      ...['import @scope/pkg/sub (module)', 'import ./style.css (module)', 'import lodash/fp (module)'],
      ...['extends Actor (symbol)', 'implements Thing (symbol)'],
    ],
    ['@scope/pkg', 'lodash'],
  ]);
  const python = ['from ..x import y', 'import os.path', 'class A(Base):', '  def inner(): pass', 'async def main ():'];
  expect(told('a/b/c.py', ...python)).toEqual([
    ['3 class A', '5 function main'],
    ['import ..x (module)', 'import os.path (module)', 'extends Base (symbol)'],
    ['os'],
  ]);
  expect(told('a.go', 'type Hero struct {', 'func Strike(', 'subclass Nobody')).toEqual([
    ['1 type Hero', '2 function Strike'],
    [],
    [],
  ]);
});

it('takes the first hundred symbols of a file, each once', () => {
  const lines = Array.from({ length: 300 }, (_, index) => `func f${Math.floor(index / 2)}():`);
  const { symbols } = analyzeSource('a.gd', lines.join('\n'));
  expect([symbols.length, symbols.at(-1)]).toEqual([100, { name: 'f99', kind: 'function', line: 199 }]);
});

it.each([
  ['A/Hero.CS', 'csharp'],
  ['x\\project.godot', 'godot-config'],
  ['Package.json', 'json'],
  ['main.tscn', 'godot-scene'],
  ['LICENSE', null],
  ['cs', null],
  ['a.gd.uid', null],
])('knows the language of %s', (path, language) => {
  expect(detectSourceLanguage(path)).toBe(language);
});

it.each([
  ['a/b/c.py', '..x', 'module', ['a/x.py', 'a/x/__init__.py'], 'a/x.py'],
  ['a/b/c.py', '..x', 'module', ['a/x/__init__.py'], 'a/x/__init__.py'],
  ['a/c.py', '.', 'module', ['a/__init__.py'], 'a/__init__.py'],
  ['main.ts', './util', 'module', ['util.js', 'util.tsx', 'util/index.ts'], 'util.tsx'],
  ['src/main.ts', '../../../util', 'module', ['util.ts'], 'util.ts'],
  ['a.lua', 'net.http', 'module', ['net/http/init.lua'], 'net/http/init.lua'],
  ['a/b.gd', 'res://a/c.gd', 'path', ['a/c.gd', 'a/a/c.gd'], 'a/c.gd'],
  ['a/b.gd', 'c.gd', 'path', ['a/c.gd'], null],
] as const)('from %s finds %s', (from, target, resolution, paths, expected) => {
  expect(findReferenced(from, { target, resolution }, new Set<string>(paths))).toBe(expected);
});
