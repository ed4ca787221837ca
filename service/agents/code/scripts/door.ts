/*
 * Provides a door whose sources switch blocking and visibility together, guarded by a lock.
 * Opening is the only action that looks at the lock; closing ignores it, and unlocking clears it
 * without opening anything. The engine scripts report an opening or a refusal, while Lua only
 * tracks a flag and returns it.
 */
import type { ScriptKind } from './scriptKind';

/**
 * A single Korean syllable occurs inside many words, so the lookahead accepts it only before a
 * particle or a space: 문을 matches, 문제 doesn't. Godot needs a child named CollisionShape2D, and its
 * disabled flag is set deferred because shapes must not change while physics is reporting
 * contacts. The shape is therefore still solid when the opened signal goes out. Block takes the
 * blocking state, so Block(true) sets disabled to false. In Lua, a door that is already open stays
 * open even if locked.
 */
export const door: ScriptKind = {
  name: 'door',
  signs: /\bdoors?\b|\bgates?\b|대문|성문|문(?=을|이|\s)|\bportes?\b|portail/i,
  called: {
    en: 'a door',
    ko: '문',
    fr: 'une porte',
  },
  wrote: {
    en: 'I wrote {path}: it opens and closes when it is told to, and stays shut while it is locked.',
    ko: '{path} 파일을 썼습니다. 시키면 열리고 닫히며, 잠겨 있는 동안에는 열리지 않습니다.',
    fr: 'J’ai écrit {path} : elle s’ouvre et se ferme sur demande, et reste close tant qu’elle est verrouillée.',
  },
  scripts: {
    gdscript: `class_name {Name}
extends StaticBody2D

signal opened
signal refused

@export var locked: bool = false

@onready var shape: CollisionShape2D = $CollisionShape2D


func open() -> void:
	if locked:
		refused.emit()
		return
	shape.set_deferred("disabled", true)
	hide()
	opened.emit()


func close() -> void:
	shape.set_deferred("disabled", false)
	show()


func unlock() -> void:
	locked = false
`,
    godotSharp: `using Godot;

public partial class {Name} : StaticBody2D
{
    [Signal] public delegate void OpenedEventHandler();
    [Signal] public delegate void RefusedEventHandler();

    [Export] public bool Locked;

    public void Open()
    {
        EmitSignal(Locked ? SignalName.Refused : SignalName.Opened);
        if (!Locked)
            Block(false);
    }

    public void Close()
    {
        Block(true);
    }

    public void Unlock()
    {
        Locked = false;
    }

    private void Block(bool blocks)
    {
        GetNode("CollisionShape2D").SetDeferred("disabled", !blocks);
        Visible = blocks;
    }
}
`,
    unity: `using System;
using UnityEngine;

[RequireComponent(typeof(Collider2D), typeof(Renderer))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private bool locked;

    public event Action Opened;
    public event Action Refused;

    public void Open()
    {
        if (locked)
        {
            Refused?.Invoke();
            return;
        }
        Block(false);
        Opened?.Invoke();
    }

    public void Close()
    {
        Block(true);
    }

    public void Unlock()
    {
        locked = false;
    }

    private void Block(bool blocks)
    {
        GetComponent<Collider2D>().enabled = blocks;
        GetComponent<Renderer>().enabled = blocks;
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

function {Name}.new(locked)
	return setmetatable({ locked = locked or false, isOpen = false }, {Name})
end

-- Gives whether it is open now.
function {Name}:open()
	self.isOpen = self.isOpen or not self.locked
	return self.isOpen
end

function {Name}:close()
	self.isOpen = false
end

function {Name}:unlock()
	self.locked = false
end

return {Name}
`,
  },
};
