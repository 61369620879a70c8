/*
 * Gives camera tests a common way to read the view that the renderer was handed, to send events
 * and live edits, and to take entities away. What is read belongs to the last frame drawn, so a
 * change needs a Step before it can be seen; Edit takes that step itself, while Send and Remove
 * leave it to the caller.
 */
#pragma once

#include "Camera/CameraMgr.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LiveEdit.h"
#include "Region/EventRecord.h"
#include "RenderMgr/RenderMgr.h"
#include "SampleData/Content/Cameras.h"
#include "Spells/tests/SpellSceneTest.h"
#include "tests/support/HostMessage.h"
#include "tests/support/Near.h"

// The yard, as the renderer is told to see it.
class CameraSceneTest : public SpellSceneTest
{
protected:
    static constexpr Vec3 Shoulder = { 0.5f, 1.9f, -3.8f }; // where the sample's follow camera stands

    static const Matrix44& View() { return RenderMgr::GetCamera().m_world; }
    static Vec3 Eye() { return View().GetTranslation(); }
    static Vec3 Gaze() { return View().GetRow(2); }
    static float FovDegrees() { return RenderMgr::GetCamera().m_fieldOfView * RadiansToDegrees; }
    // A dot product above 0.9995 allows the gaze to be about 1.8 degrees off.
    static bool LooksAt(const Vec3& point) { return Gaze().Dot((point - Eye()).Normalized()) > 0.9995f; }

    static testing::AssertionResult IsAt(const Vec3& actual, const Vec3& expected, float tolerance = 0.01f)
    {
        return IsNear(actual, expected, tolerance);
    }

    template<class Entity>
    static void Send(const char* entity, const char* event, float value = 0, float secondValue = 0)
    {
        EventRecord record;
        record.m_action = event;
        record.m_value = value;
        record.m_secondValue = secondValue;
        Find<Entity>(entity)->HandleEvent(record);
    }

    // As the editor does: "float Camera FOV 60".
    static void Edit(const char* value)
    {
        LiveEdit::OnValueMessage(HostMessage{ { "Value", value } });
        Step();
    }

    static void Remove(const char* entity)
    {
        GDBHandle handle;
        // A failed assertion leaves only this helper; the calling test runs on.
        ASSERT_TRUE(FindEntityHandle(&handle, entity));
        GameDB::Terminate(&handle);
    }
};
