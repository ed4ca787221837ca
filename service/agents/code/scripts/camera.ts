/*
 * Supplies the follow-camera record, whose sources close a fraction of the remaining gap to a
 * target at each update. Position is the only state that changes, so the camera catches up from
 * wherever it stands.
 */
import type { ScriptKind } from './scriptKind';

/**
 * The fraction is 1 - exp(-closeness * delta), which makes the motion independent of the frame
 * rate: at 5 and 1/60 second it is about 0.08, and over one second about 0.993 however the second
 * is divided. It stays below 1, so a long frame can't overshoot, as plain closeness * delta would
 * beyond 0.2 seconds. Unity moves in LateUpdate, after the Update calls of that frame, and its
 * offset of -10 in z keeps the camera in front of the flat scene. Lua needs a target from the
 * start.
 */
export const camera: ScriptKind = {
  name: 'follow_camera',
  signs: /camera|카메라|caméra/i,
  called: {
    en: 'a camera that follows',
    ko: '따라가는 카메라',
    fr: 'une caméra qui suit',
  },
  wrote: {
    en: 'I wrote {path}: it follows its target softly, and you set how closely in the inspector.',
    ko: '{path} 파일을 썼습니다. 대상을 부드럽게 따라가며, 얼마나 바짝 따라갈지는 인스펙터에서 정합니다.',
    fr: 'J’ai écrit {path} : elle suit sa cible en douceur, et l’inspecteur règle à quel point.',
  },
  scripts: {
    gdscript: `class_name {Name}
extends Camera2D

@export var target: Node2D
@export var closeness: float = 5.0


func _physics_process(delta: float) -> void:
	if target:
		var part: float = 1.0 - exp(-closeness * delta)
		global_position = global_position.lerp(target.global_position, part)
`,
    godotSharp: `using Godot;

public partial class {Name} : Camera2D
{
    [Export] public Node2D Target;
    [Export] public float Closeness = 5f;

    public override void _PhysicsProcess(double delta)
    {
        if (Target == null)
            return;
        float part = 1f - Mathf.Exp(-Closeness * (float)delta);
        GlobalPosition = GlobalPosition.Lerp(Target.GlobalPosition, part);
    }
}
`,
    unity: `using UnityEngine;

public class {Name} : MonoBehaviour
{
    [SerializeField] private Transform target;
    [SerializeField] private float closeness = 5f;
    [SerializeField] private Vector3 offset = new Vector3(0f, 0f, -10f);

    private void LateUpdate()
    {
        if (!target)
            return;
        float part = 1f - Mathf.Exp(-closeness * Time.deltaTime);
        transform.position = Vector3.Lerp(transform.position, target.position + offset, part);
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local CLOSENESS = 5

function {Name}.new(target)
	return setmetatable({ target = target, x = target.x, y = target.y }, {Name})
end

function {Name}:update(delta)
	local part = 1 - math.exp(-CLOSENESS * delta)
	self.x = self.x + (self.target.x - self.x) * part
	self.y = self.y + (self.target.y - self.y) * part
end

return {Name}
`,
  },
};
