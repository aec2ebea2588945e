// Tools that say which blend is wanted.
#include <gtest/gtest.h>

#include "TestModel.h"
#include "VekError.h"
#include "pelmora/blend/VekChamferTool.h"

TEST(BlendTools, TheCreationConfigurationServesOneTool) {
  TestModel model;
  VekConnectToolSetCreationConfig(model.newest);
  const VekChamferTool first, second;
  EXPECT_EQ(first.GetSoftwareConfiguration(), model.newest);
  EXPECT_EQ(second.GetSoftwareConfiguration(), nullptr);
}

TEST(BlendTools, ChamfersHaveNoChoiceOfSections) {
  const VekChamferTool tool(nullptr, 2, 0.5, VekChamferD1A1ToolType);
  EXPECT_THROW(tool.GetSectionType(), VekError::ThrowSmartPtr);
  EXPECT_EQ(tool.GetCutterDimension(VekConnectTool::CutterSurSur), 10);
}
